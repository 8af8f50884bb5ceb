/** Whether the app has a window and an icon of its own. One that is installed from a tab has them from its next start on. */
export function isInstalled(): boolean {
    return window.matchMedia('(display-mode: standalone)').matches;
}
