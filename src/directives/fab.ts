import { Directive, ElementRef, inject, OnDestroy, OnInit } from '@angular/core';

/** Keeps a floating button above the scrolling content, which gets the class `has-fab`. */
@Directive({ selector: 'ion-fab[core-fab]', host: { slot: 'fixed' } })
export class CoreFabDirective implements OnInit, OnDestroy {
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private content?: HTMLElement | null;

    ngOnInit(): void {
        // Parents are there by now, though perhaps not yet on the page.
        this.content = this.host.closest('ion-content');
        this.content?.classList.add('has-fab');
        // The fixed layer takes only the content's own children.
        if (this.host.parentElement !== this.content) {
            this.content?.append(this.host);
        }
    }

    ngOnDestroy(): void {
        this.content?.classList.remove('has-fab');
        // It may have been moved out of what is taken away now.
        this.host.remove();
    }
}
