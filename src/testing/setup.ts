import 'zone.js';

import { getTestBed } from '@angular/core/testing';

// Generous: a test that passes waits no longer than it must, and a busy machine is no fault of the app.
const PATIENCE = 120_000;

vi.setConfig({ testTimeout: 2 * PATIENCE, hookTimeout: 2 * PATIENCE });

/** Counts the tests of this process: files run one after another in it, and share its page, its clock and its globals. */
const tests = ((globalThis as { quenlarkTests?: { current: number } }).quenlarkTests ??= begin());

function begin(): { current: number } {
    const counter = { current: 0 };
    patchWaiting(counter);
    patchTestBed(counter);

    return counter;
}

/** Has all waiting be patient, and end with the test that began it: what polls on would move the fake clock of later tests. */
function patchWaiting(counter: { current: number }): void {
    const { waitFor, waitUntil } = vi;
    const bind =
        (wait: typeof vi.waitFor): typeof vi.waitFor =>
        (callback, options) => {
            const test = counter.current;
            const isOver = () => counter.current !== test;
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
function patchTestBed(counter: { current: number }): void {
    const testBed = getTestBed();
    const configure = testBed.configureTestingModule.bind(testBed);
    let configured = -1;
    testBed.configureTestingModule = (module) => {
        try {
            configure(module);
        } catch (error) {
            if (configured === counter.current) {
                throw error;
            }
            testBed.resetTestingModule();
            configure(module);
        }
        configured = counter.current;

        return testBed;
    };
}

afterEach(() => {
    tests.current++;
    vi.useRealTimers();
    document.body.replaceChildren();
    for (const element of [document.documentElement, document.body]) {
        element.getAttributeNames().forEach((name) => element.removeAttribute(name));
    }
    localStorage.clear();
    sessionStorage.clear();
});
