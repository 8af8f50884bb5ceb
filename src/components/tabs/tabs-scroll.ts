import { CoreStripScroll } from '../strip-scroll';

/** Windows lower than this have no room to spare for a bar while the user reads. */
const SHORT_WINDOW = '(max-height: 599px)';

/** What moves in a tab set: the strip of buttons, and on short screens the bar, which leaves with the content below it. */
export class CoreTabsScroll extends CoreStripScroll {
    private readonly followed = new WeakSet<HTMLElement>();
    private readonly shortWindow = window.matchMedia?.(SHORT_WINDOW);

    constructor(private readonly host: HTMLElement) {
        super();
    }

    override start(strip: HTMLElement): void {
        super.start(strip);
        // Contents of panes come when they like. Whoever scrolls has touched them before.
        for (const name of ['pointerdown', 'touchstart', 'wheel', 'keydown']) {
            this.host.addEventListener(name, this.follow, { passive: true });
        }
    }

    /** Brings a tab's button into the strip's window, and the bar back. */
    reveal(id: string): void {
        const button = document.getElementById(`${id}-tab`);
        if (button && this.strip) {
            const left = button.offsetLeft - (this.strip.clientWidth - button.offsetWidth) / 2;
            this.strip.scrollTo?.({ left, behavior: 'smooth' });
        }
        this.host.style.removeProperty('--core-tabs-scrolled');
    }

    private readonly follow = async (event: Event): Promise<void> => {
        const target = event.target as HTMLElement;
        const content = target.closest('ion-content') as HTMLIonContentElement | null;
        const scroller =
            content && this.host.contains(content) ? await content.getScrollElement() : target.closest<HTMLElement>('core-tab');
        if (scroller && !this.followed.has(scroller)) {
            this.followed.add(scroller);
            scroller.addEventListener(
                'scroll',
                () => {
                    if (this.shortWindow?.matches) {
                        this.host.style.setProperty('--core-tabs-scrolled', `${Math.max(scroller.scrollTop, 0)}px`);
                    }
                },
                { passive: true },
            );
        }
    };
}
