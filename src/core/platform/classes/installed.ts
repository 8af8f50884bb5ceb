import { leaveTabNote, readTabNote } from './tab-notes';

/** Notes in a window that it belongs to the installed app: while it fills the screen, it looks like a tab that does. */
const NOTE = 'quenlark-installed';

/** Whether the app has a window and an icon of its own. One that is installed from a tab has them from its next start on. */
export function isInstalled(): boolean {
    const isIn = (mode: string) => window.matchMedia(`(display-mode: ${mode})`).matches;
    if (isIn('fullscreen')) {
        return !!readTabNote(NOTE);
    }
    const isInstalled = isIn('standalone');
    if (isInstalled) {
        leaveTabNote(NOTE, 'true');
    }

    return isInstalled;
}
