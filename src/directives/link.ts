import { Directive, ElementRef, inject, input } from '@angular/core';

import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreLinkAutoLogin, CoreLinkOpener } from './link-opener';

/** Opens a link without letting it replace the app. */
@Directive({ selector: '[core-link]', host: { '(click)': 'open($event)' } })
export class CoreLinkDirective {
    /** Whether the app's own screens come first. */
    readonly capture = input<unknown>();
    /** Whether the address opens over the app and not in the browser. */
    readonly inApp = input<unknown>();
    readonly autoLogin = input<CoreLinkAutoLogin>('check');

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly opener = inject(CoreLinkOpener);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly getNav = injectOpeningNav();

    protected open(event: Event): void {
        void this.opener.click(event, this.element, {
            capture: this.utils.isTrueOrOne(this.capture()),
            inApp: this.utils.isTrueOrOne(this.inApp()),
            // Templates write it as an attribute too.
            autoLogin: (this.element.getAttribute('auto-login') as CoreLinkAutoLogin | null) ?? this.autoLogin(),
            navCtrl: this.getNav(),
        });
    }
}
