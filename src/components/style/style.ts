import { ChangeDetectionStrategy, Component, effect, ElementRef, inject, input } from '@angular/core';

import { prefixCSS } from './prefix-css';

/** Puts a style sheet into the screen, whose rules hold only inside what the prefix selects. */
@Component({ selector: 'core-style', template: '', changeDetection: ChangeDetectionStrategy.OnPush })
export class CoreStyleComponent {
    readonly css = input<string | undefined>('');
    /** A selector, such as `.custom-rules`. */
    readonly prefix = input<string | undefined>('');

    constructor() {
        const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        effect(() => {
            const style = document.createElement('style');
            style.textContent = prefixCSS(this.css(), this.prefix());
            host.replaceChildren(style);
        });
    }
}
