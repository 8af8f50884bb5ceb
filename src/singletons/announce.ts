let region: HTMLElement | undefined;

/** Has screen readers say something, once they are done with what they are saying. Nobody sees it. */
export function announce(text: string): void {
    if (!region?.isConnected) {
        region = document.createElement('div');
        region.className = 'core-visually-hidden';
        region.setAttribute('role', 'status');
        document.body.append(region);
    }
    // They tell only what changes while the region stands.
    region.textContent = '';
    setTimeout(() => (region!.textContent = text));
}
