/** What holds for the running code, innermost first. */
interface Frame {
    readonly variable: object;
    readonly value: unknown;
    readonly outer?: Frame;
}

let current: Frame | undefined;

function runIn<Result>(frame: Frame | undefined, action: () => Result): Result {
    const before = current;
    current = frame;
    try {
        return action();
    } finally {
        current = before;
    }
}

/** What is replaced must not be kept: work that starts itself again and again would hold more each time. */
function without(variable: object, frame: Frame | undefined): Frame | undefined {
    if (!frame || frame.variable === variable) {
        return frame?.outer;
    }
    const outer = without(variable, frame.outer);

    return outer === frame.outer ? frame : { ...frame, outer };
}

/** Has a callback run later with what holds now, whoever calls it then. */
export function keepContext<Args extends unknown[], Result>(callback: (...args: Args) => Result): (...args: Args) => Result {
    const frame = current;

    return (...args) => runIn(frame, () => callback(...args));
}

/** Does what serves others too: nothing of what holds now holds there. */
export function leaveContext<Result>(action: () => Result): Result {
    return runIn(undefined, action);
}

// The build turns each `await` of the app into a call of this, so it follows a function through all its waits. That hangs by a thread: the
// build does so only while `polyfills` in `angular.json` names a file that ends in `.ts`. A native `await` would pass this by.
const { then } = Promise.prototype;
const keep = <Callback>(callback: Callback): Callback =>
    typeof callback === 'function' ? (keepContext(callback as never) as Callback) : callback;
Promise.prototype.then = function (this: Promise<unknown>, done, failed) {
    return current ? then.call(this, keep(done), keep(failed)) : then.call(this, done, failed);
} as typeof then;

/** A value that holds for all that a function does, also after it has waited, and for nothing else. */
export class AsyncVariable<T> {
    get(): T | undefined {
        let frame = current;
        while (frame && frame.variable !== this) {
            frame = frame.outer;
        }

        return frame?.value as T | undefined;
    }

    run<Result>(value: T, action: () => Result): Result {
        return runIn({ variable: this, value, outer: without(this, current) }, action);
    }
}
