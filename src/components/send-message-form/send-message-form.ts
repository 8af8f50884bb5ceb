import { ChangeDetectionStrategy, Component, ElementRef, inject, input, model, output, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreScreen } from '@navigation/screen';
import { flag } from '@components/flag';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreConstants } from '@singletons/constants';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreAutoRowsDirective } from '@directives/auto-rows';
import { CoreSupressEventsDirective } from '@directives/suppress-events';
import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** Where a message is written, at the foot of a conversation. Sending it to the site is up to the screen. */
@Component({
    selector: 'core-send-message-form',
    templateUrl: './send-message-form.html',
    styleUrl: './send-message-form.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAutoFocusDirective,
        CoreAutoRowsDirective,
        CoreIconComponent,
        CoreSupressEventsDirective,
        IonButton,
        TranslatePipe,
    ],
})
export class CoreSendMessageFormComponent {
    /** What is being written. The screen may put back what could not be sent. */
    readonly message = model<string | undefined>('');
    readonly placeholder = input('');
    /** Whether the keyboard opens with the screen. Read once. */
    readonly showKeyboard = input<unknown>(false);
    readonly sendDisabled = input(false, { transform: flag });
    /** The message as HTML. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix
    readonly onSubmit = output<string>();
    /** The form became higher or lower. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix
    readonly onResize = output<void>();

    protected readonly sendOnEnter = signal(false);

    private readonly app = inject(CoreAppProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly form = viewChild.required<ElementRef<HTMLFormElement>>('form');

    constructor() {
        new CoreScreen().on(
            CoreEventsProvider.SEND_ON_ENTER_CHANGED,
            ({ sendOnEnter }) => this.sendOnEnter.set(sendOnEnter),
            this.siteId,
        );
        const byDefault = !this.app.isHandheld();
        inject(CoreConfigProvider)
            .get<boolean | number>(CoreConstants.SETTINGS_SEND_ON_ENTER, byDefault)
            .catch(() => byDefault)
            .then((value) => this.sendOnEnter.set(!!value));
    }

    protected showsKeyboard(): boolean {
        return this.utils.isTrueOrOne(this.showKeyboard());
    }

    /** Other combinations keep their usual effect. */
    protected enterClicked(event: Event, modifier?: 'control' | 'meta'): void {
        if (this.sendDisabled()) {
            return;
        }
        const sends = this.sendOnEnter()
            ? !modifier
            : !this.app.isHandheld() && modifier === (this.app.isMac() ? 'meta' : 'control');
        if (sends) {
            this.submitForm(event);
        }
    }

    protected submitForm(event: Event): void {
        event.preventDefault();
        event.stopPropagation();

        const text = this.message()?.trim();
        if (!text || this.sendDisabled()) {
            return;
        }
        this.message.set('');
        this.dom.triggerFormSubmittedEvent(this.form(), false, this.siteId);
        this.onSubmit.emit(this.textUtils.replaceNewLines(this.textUtils.escapeHTML(text), '<br>'));
    }
}
