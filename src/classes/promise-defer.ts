/** A promise that its holder settles. `resolve` and `reject` may be handed on as plain callbacks. */
export interface CorePromiseDefer<T = void> {
    promise: Promise<T>;
    resolve(this: void, value: T | PromiseLike<T>): void;
    reject(this: void, reason?: unknown): void;
}
