import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    linkedSignal,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreSupressEventsDirective } from '@directives/suppress-events';
import { CoreAppProvider } from '@providers/app';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** Android closes the keyboard when the type of an input changes, and takes this long to be done with it, in milliseconds. */
const KEYBOARD_DELAY = 400;

/** Stands around a password input and lets the user see what they typed. */
@Component({
    selector: 'core-show-password',
    template: `
        <ng-content />
        <ion-button
            type="button"
            fill="clear"
            core-suppress-events
            (onClick)="toggle($event)"
            [attr.aria-label]="label() | translate"
        >
            <core-icon slot="icon-only" [name]="iconName()" />
        </ion-button>
    `,
    styleUrl: './show-password.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, CoreSupressEventsDirective, IonButton, TranslatePipe],
})
export class CoreShowPasswordComponent {
    /** The name of the input. */
    readonly name = input.required<string>();
    /** Whether the password is readable from the start. */
    readonly initialShown = input<unknown>(false);

    protected readonly shown = linkedSignal(() => this.initialShown() === '' || this.utils.isTrueOrOne(this.initialShown()));
    protected readonly label = computed(() => (this.shown() ? 'core.hide' : 'core.show'));
    protected readonly iconName = computed(() => (this.shown() ? 'eye-off' : 'eye'));

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly app = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private input?: HTMLInputElement;

    constructor() {
        afterNextRender(async () => {
            // The toolkit's field makes its input later.
            await this.host.querySelector('ion-input')?.getInputElement?.();
            this.input = [...this.host.querySelectorAll('input')].find((input) => input.name === this.name());
            this.applyType();
            for (const [name, value] of [
                ['autocorrect', 'off'],
                ['autocapitalize', 'none'],
                // Some browsers send what they check to a server.
                ['spellcheck', 'false'],
            ]) {
                if (this.input && !this.input.getAttribute(name)) {
                    this.input.setAttribute(name, value);
                }
            }
        });
    }

    toggle(event: Event): void {
        event.preventDefault();
        event.stopPropagation();

        const isFocused = !!this.input && document.activeElement === this.input;
        this.shown.update((shown) => !shown);
        this.applyType();
        if (isFocused && this.app.isAndroid()) {
            setTimeout(() => this.domUtils.focusElement(this.input), KEYBOARD_DELAY);
        }
    }

    private applyType(): void {
        if (this.input) {
            this.input.type = this.shown() ? 'text' : 'password';
        }
    }
}
