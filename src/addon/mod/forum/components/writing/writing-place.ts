import { DestroyRef, Directive, effect, ElementRef, inject, input } from '@angular/core';

/**
 * Where a form stands that is drawn elsewhere. It moves on to the next such place with all that somebody has written in it, and
 * returns to its home if there is none.
 */
@Directive({ selector: '[addonModForumWritingPlace]' })
export class AddonModForumWritingPlaceDirective {
    readonly addonModForumWritingPlace = input.required<ElementRef<HTMLElement> | undefined>();
    readonly home = input.required<ElementRef<HTMLElement> | undefined>();

    constructor() {
        const place = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        effect(() => {
            const form = this.addonModForumWritingPlace()?.nativeElement;
            if (form && form.parentElement !== place) {
                place.replaceChildren(form);
            }
        });
        inject(DestroyRef).onDestroy(() => this.home()?.nativeElement.append(...place.childNodes));
    }
}
