/** The user declined, or closed a picker without choosing. Everyone who meets it stops silently. */
export class CoreCanceledError extends Error {
    readonly coreCanceled = true;

    constructor(message = '') {
        super(message);
        this.name = 'CoreCanceledError';
    }
}
