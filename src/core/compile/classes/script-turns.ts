import { AsyncVariable } from '@singletons/async-context';

type Callback = (this: unknown, ...args: unknown[]) => unknown;

/** In milliseconds. What takes so long to call back cannot busy the phone, whatever it leads to. */
const SLOW = 1000;

/** How many drawings have led to the running code, each one by starting something. */
const drawings = new AsyncVariable<number>();
const watchers = new Set<(count: number) => void>();
let latest = { count: 0, time: -SLOW };
let isOwn = false;

export const countDrawings = (): number => drawings.get() ?? 0;

/** The same for what does not know who started it: if a drawing has just been, that was it. */
export const guessDrawings = (): number => countDrawings() || (performance.now() - latest.time < SLOW ? latest.count : 0);

/** Has all that an action starts count as led to by so many drawings. */
export function runDrawing(count: number, action: () => void): void {
    latest = { count, time: performance.now() };
    drawings.run(count, action);
}

/**
 * Scripts of sites change plain fields, and no one tells the screen. So it looks again after whatever has run in the page.
 *
 * @param watcher Told how many drawings have led to what ran.
 * @returns What ends it.
 */
export function watchTurns(watcher: (count: number) => void): () => void {
    watchers.add(watcher);

    return () => void watchers.delete(watcher);
}

/** Starts a timer that nobody is told of. */
export function startOwnTimer(callback: () => void, delay: number): ReturnType<typeof setTimeout> {
    isOwn = true;
    try {
        return setTimeout(callback, delay);
    } finally {
        isOwn = false;
    }
}

function tell(): void {
    const count = countDrawings();
    watchers.forEach((watcher) => watcher(count));
}

/**
 * The callback, with the watchers told each time it has run.
 *
 * @param count Gives how many drawings have led to it.
 */
function follow<T>(callback: T, count: () => number): T {
    if (typeof callback !== 'function' || isOwn) {
        return callback;
    }
    const followed: Callback = function (...args) {
        const call = (): unknown => {
            try {
                return callback.apply(this, args);
            } finally {
                tell();
            }
        };
        const led = count();

        return led === countDrawings() ? call() : drawings.run(led, call);
    };

    return followed as T;
}

/** For what is called back once, by what is started now. */
function followLater<T>(callback: T): T {
    const count = countDrawings();

    return follow(callback, () => count);
}

/** One for each listener, since the browser takes it away, and keeps it from being there twice, by what it is. */
const listeners = new WeakMap<object, Callback>();
const originals = new WeakMap<object, object>();

function followListener<T>(listener: T, target: unknown): T {
    if (!listener || (typeof listener !== 'function' && typeof listener !== 'object')) {
        return listener;
    }
    let followed = listeners.get(listener);
    if (!followed) {
        const call: Callback =
            typeof listener === 'function'
                ? (listener as unknown as Callback)
                : (event) => (listener as unknown as EventListenerObject).handleEvent(event as Event);
        // People use an element at any time, a request answers whoever sent it.
        followed = target instanceof Node ? follow(call, countDrawings) : followLater(call);
        listeners.set(listener, followed);
        originals.set(followed, listener);
    }

    return followed as T;
}

/** Named, since asking the browser for all that it has takes a slow phone long. */
const OWNERS_OF_HANDLERS = [
    'Document',
    'HTMLElement',
    'SVGElement',
    'XMLHttpRequestEventTarget',
    'XMLHttpRequest',
    'FileReader',
    'WebSocket',
    'EventSource',
    'MessagePort',
    'BroadcastChannel',
    'Worker',
    'IDBRequest',
    'IDBTransaction',
] as const;

/** Handlers such as `element.onclick = ...`. */
function followProperties(owner: object): void {
    for (const [name, property] of Object.entries(Object.getOwnPropertyDescriptors(owner))) {
        const { get, set } = property;
        if (!name.startsWith('on') || !get || !set || !property.configurable) {
            continue;
        }
        Object.defineProperty(owner, name, {
            ...property,
            get(this: object) {
                const handler = get.call(this) as object | null;

                return (handler && originals.get(handler)) ?? handler;
            },
            set(this: object, handler: unknown) {
                set.call(this, typeof handler === 'function' ? followListener(handler, this) : handler);
            },
        });
    }
}

/** Scripts wait for these with `await`, which calls nothing that could be followed. */
function followAnswers(owner: object, names: readonly string[]): void {
    for (const name of names) {
        const ask = owner[name as keyof object] as ((...args: unknown[]) => Promise<unknown>) | undefined;
        if (ask) {
            Object.assign(owner, {
                [name](this: unknown, ...args: unknown[]) {
                    return ask.apply(this, args).then(
                        (answer) => answer,
                        (error) => {
                            throw error;
                        },
                    );
                },
            });
        }
    }
}

/** With such functions the browser waits for a promise that another one was given as its answer. They change nothing themselves. */
const isOfBrowser = (callback: unknown): boolean =>
    typeof callback === 'function' &&
    !callback.name &&
    Function.prototype.toString.call(callback).slice(-20).includes('[native code]');

let isFollowing = false;

/** Has all that calls back tell the watchers. */
export function followCallbacks(): void {
    if (isFollowing) {
        return;
    }
    isFollowing = true;
    for (const event of ['pointerdown', 'keydown']) {
        // What follows, somebody has done.
        window.addEventListener(event, () => (latest = { count: 0, time: -SLOW }), { capture: true, passive: true });
    }

    for (const name of ['setTimeout', 'setInterval', 'requestAnimationFrame'] as const) {
        const start = window[name] as (...args: unknown[]) => number;
        const followed = (callback: unknown, ...args: unknown[]) =>
            start(Number(args[0]) >= SLOW ? follow(callback, countDrawings) : followLater(callback), ...args);
        Object.assign(window, { [name]: followed });
    }
    const { then, finally: end } = Promise.prototype;
    const followStep = <T>(callback: T) => (isOfBrowser(callback) ? callback : follow(callback, countDrawings));
    Promise.prototype.then = function (this: Promise<unknown>, ...callbacks) {
        return then.apply(this, callbacks.map(followStep) as typeof callbacks);
    } as typeof then;
    Promise.prototype.finally = function (callback) {
        return end.call(this, followStep(callback));
    };
    followAnswers(window, ['fetch']);
    followAnswers(Response.prototype, ['arrayBuffer', 'blob', 'formData', 'json', 'text']);

    const { addEventListener, removeEventListener } = EventTarget.prototype;
    EventTarget.prototype.addEventListener = function (type, listener, options) {
        addEventListener.call(this, type, followListener(listener, this), options);
    };
    EventTarget.prototype.removeEventListener = function (type, listener, options) {
        // It may have been added before all this began.
        removeEventListener.call(this, type, listener, options);
        removeEventListener.call(this, type, (listener && listeners.get(listener)) ?? null, options);
    };
    for (const name of OWNERS_OF_HANDLERS) {
        // Some browsers lack some.
        if (window[name]) {
            followProperties(window[name].prototype);
        }
    }
    followProperties(window);

    for (const name of ['MutationObserver', 'IntersectionObserver', 'ResizeObserver'] as const) {
        const construct = (type: object, [callback, ...args]: unknown[], newTarget: unknown) =>
            Reflect.construct(
                type as new () => object,
                [follow(callback, guessDrawings), ...args],
                newTarget as new () => object,
            );
        if (window[name]) {
            Object.assign(window, { [name]: new Proxy(window[name], { construct }) });
        }
    }
}
