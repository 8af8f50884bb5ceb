// Short notes of this tab, which outlive its page. Some browsers let no page store anything: there is none then, and that must stop nothing.

export function readTabNote(key: string): string | null {
    try {
        return sessionStorage.getItem(key);
    } catch {
        return null;
    }
}

/** Reads it for the last time. */
export function takeTabNote(key: string): string | null {
    const note = readTabNote(key);
    if (note !== null) {
        sessionStorage.removeItem(key);
    }

    return note;
}

/** Returns whether it will be there. */
export function leaveTabNote(key: string, note: string): boolean {
    try {
        sessionStorage.setItem(key, note);

        return true;
    } catch {
        return false;
    }
}
