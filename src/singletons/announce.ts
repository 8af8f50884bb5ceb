/** Screen readers have taken it over by then. Who reads to the end of a page later is not to find it there. */
const DURATION = 10_000;

let region: HTMLElement | undefined;
let timer: ReturnType<typeof setTimeout>;

/** Has screen readers say something, once they are done with what they are saying. Nobody sees it. */
export function announce(text: string): void {
    if (!region?.isConnected) {
        region = document.createElement('div');
        region.className = 'core-visually-hidden';
        region.setAttribute('role', 'status');
        document.body.append(region);
    }
    // They tell only what changes while the region stands.
    const say = (words: string) => (region!.textContent = words);
    say('');
    clearTimeout(timer);
    timer = setTimeout(() => {
        say(text);
        timer = setTimeout(() => say(''), DURATION);
    });
}
