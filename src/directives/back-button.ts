import { Directive, ElementRef, inject, OnInit, ViewContainerRef } from '@angular/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';

/** Gives a toolbar the way back, as templates of sites expect it. Pages of the app hold `<core-back-button />` themselves. */
@Directive({ selector: 'ion-toolbar[core-back-button]' })
export class CoreBackButtonDirective implements OnInit {
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly container = inject(ViewContainerRef);

    ngOnInit(): void {
        if (this.host.querySelector('core-back-button')) {
            return;
        }

        const buttons = document.createElement('ion-buttons');
        buttons.slot = 'start';
        buttons.append(this.container.createComponent(CoreBackButtonComponent).location.nativeElement);
        this.host.prepend(buttons);
    }
}
