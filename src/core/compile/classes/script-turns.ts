import { AsyncVariable } from '@singletons/async-context';

/** A template whose script, or whose drawing, the running code belongs to. */
export interface ScriptTurn {
    /** How many drawings have led to each other without anything happening in between. */
    readonly count: number;
    /** To be called whenever something ran that may have changed what the template shows. */
    redraw(count: number): void;
}

type Callback = (this: unknown, ...args: unknown[]) => unknown;

const turns = new AsyncVariable<ScriptTurn | undefined>();

/** Follows what a function does, now and later: scripts of sites change plain fields, and no one tells the screen. */
export function followScript<Result>(turn: ScriptTurn | undefined, action: () => Result): Result {
    return turns.run(turn, action);
}

/** How many drawings led to the running code. */
export const countDrawings = (): number => turns.get()?.count ?? 0;

/** The callback, with the template told each time it has run. */
function follow<T>(callback: T, isNew: boolean): T {
    const turn = turns.get();
    if (!turn || typeof callback !== 'function') {
        return callback;
    }
    const count = isNew ? 0 : turn.count;
    const followed: Callback = function (...args) {
        try {
            return turns.run({ ...turn, count }, () => callback.apply(this, args));
        } finally {
            turn.redraw(count);
        }
    };

    return followed as T;
}

/** Listeners are taken away by what they were added as. */
const listeners = new WeakMap<object, EventListenerOrEventListenerObject>();

function followListener<T extends EventListenerOrEventListenerObject | null>(listener: T): T {
    if (typeof listener !== 'function' || !turns.get()) {
        return listener;
    }
    const followed = listeners.get(listener) ?? follow(listener, true);
    listeners.set(listener, followed);

    return followed as T;
}

/** Handlers such as `element.onclick = ...`. */
function followProperties(owner: object): void {
    for (const [name, property] of Object.entries(Object.getOwnPropertyDescriptors(owner))) {
        const { get, set } = property;
        if (!name.startsWith('on') || !get || !set || !property.configurable) {
            continue;
        }
        const originals = new WeakMap<object, unknown>();
        Object.defineProperty(owner, name, {
            ...property,
            get(this: object) {
                const handler = get.call(this) as object | null;

                return (handler && originals.get(handler)) ?? handler;
            },
            set(this: object, handler: unknown) {
                const followed = follow(handler, true);
                if (followed !== handler) {
                    originals.set(followed as object, handler);
                }
                set.call(this, followed);
            },
        });
    }
}

/** Has all that calls back later do so for the template that asked for it. Nothing changes for the app's own code. */
export function followCallbacks(): void {
    for (const name of ['setTimeout', 'setInterval', 'requestAnimationFrame'] as const) {
        const start = window[name] as (...args: unknown[]) => number;
        Object.assign(window, { [name]: (callback: unknown, ...args: unknown[]) => start(follow(callback, true), ...args) });
    }
    const { then } = Promise.prototype;
    Promise.prototype.then = function (this: Promise<unknown>, ...callbacks) {
        return then.apply(this, callbacks.map((callback) => follow(callback, false)) as typeof callbacks);
    } as typeof then;

    const { addEventListener, removeEventListener } = EventTarget.prototype;
    EventTarget.prototype.addEventListener = function (type, listener, options) {
        addEventListener.call(this, type, followListener(listener), options);
    };
    EventTarget.prototype.removeEventListener = function (type, listener, options) {
        removeEventListener.call(this, type, listener, options);
        removeEventListener.call(this, type, (listener && listeners.get(listener)) ?? null, options);
    };
    [
        window,
        Document.prototype,
        HTMLElement.prototype,
        SVGElement.prototype,
        XMLHttpRequestEventTarget.prototype,
        XMLHttpRequest.prototype,
        FileReader.prototype,
        WebSocket.prototype,
    ].forEach(followProperties);
}
