import { Directive, effect, ElementRef, inject, Injector, input, OnDestroy, OnInit } from '@angular/core';

import { NavController } from '@navigation/nav-controller';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** Lets the page settle first: a keyboard that opens while it moves in makes it jump. */
const DELAY = 200;

/** Focuses the element, or the toolkit's input, when its page has entered. */
@Directive({ selector: '[core-auto-focus]', host: { '(focusin)': 'wasFocused = true' } })
export class CoreAutoFocusDirective implements OnInit, OnDestroy {
    /** Read once, when the page has entered. */
    readonly coreAutoFocus = input(true, {
        alias: 'core-auto-focus',
        // A bare attribute is an empty text.
        transform: (value: unknown) => value === '' || this.utils.isTrueOrOne(value ?? true),
    });

    /** Whoever has left it again wants no keyboard: a search may have covered what it found with the earlier searches. */
    protected wasFocused = false;

    private readonly utils = inject(CoreUtilsProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly injector = inject(Injector);
    private readonly nav = inject(NavController, { optional: true });
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private timer?: ReturnType<typeof setTimeout>;

    ngOnInit(): void {
        const waiting = effect(
            () => {
                if (!this.nav?.isTransitioning()) {
                    waiting.destroy();
                    this.autoFocus();
                }
            },
            { injector: this.injector },
        );
    }

    ngOnDestroy(): void {
        clearTimeout(this.timer);
    }

    private autoFocus(): void {
        if (!this.coreAutoFocus()) {
            return;
        }

        this.timer = setTimeout(async () => {
            const { getInputElement } = this.host as Partial<HTMLIonInputElement>;
            const element = (await getInputElement?.call(this.host)) ?? this.host;
            if (!this.wasFocused && !this.isUserTyping()) {
                this.domUtils.focusElement(element);
            }
        }, DELAY);
    }

    /** Whoever is in a field of the page already must stay there: the rest of a password would be typed into another one. */
    private isUserTyping(): boolean {
        const page = this.host.closest('.ion-page') ?? document.body;
        const active = document.activeElement as HTMLElement | null;

        return page.contains(active) && this.domUtils.supportsInputKeyboard(active);
    }
}
