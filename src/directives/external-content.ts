import {
    afterNextRender,
    DestroyRef,
    Directive,
    effect,
    ElementRef,
    inject,
    Injector,
    input,
    output,
    untracked,
} from '@angular/core';

import { CoreHtmlCleaner } from '@singletons/html/cleaner';

import { CoreExternalContent, CoreExternalContentTreatment } from './external-content-treatment';

const LOAD_ENDS = ['load', 'error'];

/** Makes an image, a link or a player use the copy of its file on the device. */
@Directive({ selector: '[core-external-content]' })
export class CoreExternalContentDirective {
    readonly siteId = input<string>();
    readonly component = input<string>();
    readonly componentId = input<string | number>();
    readonly src = input<string>();
    readonly href = input<string>();
    readonly targetSrc = input<string>(undefined, { alias: 'target-src' });
    readonly poster = input<string>();
    /** The image has loaded, or there is nothing to load. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix
    readonly onLoad = output<void>();

    loaded = false;

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly treatment = inject(CoreExternalContentTreatment);
    private readonly destroyRef = inject(DestroyRef);

    /** One for all addresses, so that a picture which is replaced while it loads is told once. */
    private readonly loadEnded = (): void => {
        LOAD_ENDS.forEach((type) => this.element.removeEventListener(type, this.loadEnded));
        this.finish();
    };

    constructor() {
        const injector = inject(Injector);
        afterNextRender(() =>
            effect(
                () => {
                    const content: CoreExternalContent = {
                        siteId: this.siteId(),
                        component: this.component(),
                        componentId: this.componentId(),
                        src: this.src(),
                        href: this.href(),
                        targetSrc: this.targetSrc(),
                        poster: this.poster(),
                    };
                    untracked(() => void this.treat(content));
                },
                { injector },
            ),
        );
    }

    private async treat(content: CoreExternalContent): Promise<void> {
        const isImage = this.element.tagName === 'IMG';
        const hasNothingToLoad = isImage && (!content.src || content.src.startsWith('data:'));
        this.loaded = false;
        if (isImage && !hasNothingToLoad) {
            this.waitForLoad();
        }

        const treated = this.treatment.treat(this.element, content);
        if (hasNothingToLoad) {
            this.finish();
        }
        if (!(await treated)) {
            this.restoreAddress(content);
        }
    }

    /** An address that is bound reaches this directive only, so one that needs no treatment must be handed on. */
    private restoreAddress({ src, href }: CoreExternalContent): void {
        const [attribute, address] = ['A', 'IMAGE'].includes(this.element.tagName.toUpperCase()) ? ['href', href] : ['src', src];
        if (
            address &&
            !this.element.hasAttribute(attribute!) &&
            CoreHtmlCleaner.isSafeLink(address.replace(/^data:image\//, ''))
        ) {
            this.element.setAttribute(attribute!, address);
        }
    }

    private waitForLoad(): void {
        LOAD_ENDS.forEach((type) => this.element.addEventListener(type, this.loadEnded));
    }

    private finish(): void {
        this.loaded = true;
        if (!this.destroyRef.destroyed) {
            this.onLoad.emit();
        }
    }
}
