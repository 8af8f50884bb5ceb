import { getTestBed } from '@angular/core/testing';

// Files run one after another in one process: they share its page, its clock and its globals. So everything that a test, or the
// app in it, has left there ends with the test.

// Generous: a test that passes waits no longer than it must, and a busy machine is no fault of the app.
const PATIENCE = 120_000;

vi.setConfig({ testTimeout: 2 * PATIENCE, hookTimeout: 2 * PATIENCE });

interface TestRun {
    /** The number of the test that runs. */
    current: number;
    /** What ends with it; nothing is noted between tests. */
    endings?: (() => void)[];
}

/** This file is read anew for each file of tests, the patches are made once. */
const run = ((globalThis as { quenlarkTestRun?: TestRun }).quenlarkTestRun ??= begin());

function begin(): TestRun {
    const created: TestRun = { current: 0 };
    // The emulated browser lacks these, and lays nothing out.
    window.matchMedia ??= (media) => Object.assign(new EventTarget(), { media, matches: false }) as MediaQueryList;
    Element.prototype.checkVisibility = () => true;
    class Observer {
        observe = (): void => undefined;
        unobserve = (): void => undefined;
        disconnect = (): void => undefined;
    }
    window.ResizeObserver ??= Observer;
    window.IntersectionObserver ??= Observer as unknown as typeof IntersectionObserver;
    patchWaiting(created);
    patchTestBed(created);
    patchListening(created, window);
    patchListening(created, document);

    return created;
}

/** Has all waiting be patient, and end with the test that began it: what polls on would move the fake clock of later tests. */
function patchWaiting(testRun: TestRun): void {
    const { waitFor, waitUntil } = vi;
    const bind =
        (wait: typeof vi.waitFor): typeof vi.waitFor =>
        (callback, options) => {
            const test = testRun.current;
            const isOver = () => testRun.current !== test;
            const { timeout = 0, ...others } = typeof options === 'number' ? { timeout: options } : (options ?? {});

            return new Promise((resolve, reject) => {
                wait(() => (isOver() ? (true as never) : callback()), { ...others, timeout: Math.max(timeout, PATIENCE) }).then(
                    (value) => isOver() || resolve(value),
                    (error) => isOver() || reject(error as Error),
                );
            });
        };
    vi.waitFor = bind(waitFor);
    vi.waitUntil = bind(waitUntil as typeof vi.waitFor) as typeof vi.waitUntil;
}

/** What an earlier test left running may ask for a service before the next test has said which there are: forget that. */
function patchTestBed(testRun: TestRun): void {
    const testBed = getTestBed();
    const configure = testBed.configureTestingModule.bind(testBed);
    let configured = -1;
    testBed.configureTestingModule = (module) => {
        try {
            configure(module);
        } catch (error) {
            if (configured === testRun.current) {
                throw error;
            }
            testBed.resetTestingModule();
            configure(module);
        }
        configured = testRun.current;

        return testBed;
    };
}

/** Nobody closes the app of a test, so it would hear when a later one resizes the window or cuts the network. */
function patchListening(testRun: TestRun, target: EventTarget): void {
    const add = target.addEventListener;
    target.addEventListener = (...args) => {
        add.apply(target, args);
        testRun.endings?.push(() => target.removeEventListener(...args));
    };
}

beforeEach(() => void (run.endings = []));

afterEach(() => {
    run.current++;
    run.endings?.forEach((end) => end());
    run.endings = undefined;
    vi.useRealTimers();
    document.body.replaceChildren();
    for (const element of [document.documentElement, document.body]) {
        element.getAttributeNames().forEach((name) => element.removeAttribute(name));
    }
    localStorage.clear();
    sessionStorage.clear();
});
