import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    Injector,
    input,
    OnInit,
    signal,
    Type,
    viewChild,
} from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreModalRef } from '@navigation/modals';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonModQuizAccessRuleDelegate } from '../../providers/access-rules-delegate';
import type { AddonModQuizAttemptWSData, AddonModQuizPreflightData, AddonModQuizQuizWSData } from '../../providers/records';

/** Shows the forms of the rules that a quiz has. The modal closes with what was typed into them. */
@Component({
    selector: 'page-addon-mod-quiz-preflight-modal',
    templateUrl: './preflight.html',
    styleUrl: './preflight.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreDynamicComponent,
        CoreHeaderComponent,
        CoreLoadingComponent,
        IonButton,
        IonContent,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonModQuizPreflightModalPage implements OnInit {
    /** Key of the text above the forms and on the button. */
    readonly title = input<string>();
    readonly quiz = input.required<AddonModQuizQuizWSData>();
    readonly attempt = input<AddonModQuizAttemptWSData>();
    readonly prefetch = input(false);
    readonly siteId = input<string>();
    readonly rules = input<readonly string[]>([]);

    readonly modal = inject<CoreModalRef<AddonModQuizPreflightData>>(CoreModalRef);
    protected readonly heading = computed(() => this.title() || 'addon.mod_quiz.startattempt');
    protected readonly preflightForm = new FormGroup({});
    protected readonly accessRulesData = signal<{ component: Type<unknown>; data: Record<string, unknown> }[]>([]);
    protected readonly loaded = signal(false);

    private readonly accessRules = inject(AddonModQuizAccessRuleDelegate);
    private readonly content = viewChild.required(IonContent, { read: ElementRef<HTMLIonContentElement> });
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('preflightFormEl');
    private readonly injector = inject(Injector);
    private readonly sites = inject(CoreSitesProvider);

    async ngOnInit(): Promise<void> {
        try {
            const forms = await Promise.all(this.rules().map((rule) => this.getForm(rule)));
            this.accessRulesData.set(forms.filter((form) => !!form));
        } catch (error) {
            void this.dom.showErrorModalDefault(error, 'addon.mod_quiz.errorloadingrules', true);
        } finally {
            this.loaded.set(true);
        }
    }

    protected closeModal(): void {
        this.dom.triggerFormCancelledEvent(this.formElement(), this.getAccount());
        void this.modal.dismiss();
    }

    protected sendData(event: Event): void {
        event.preventDefault();
        event.stopPropagation();
        if (this.preflightForm.valid) {
            this.dom.triggerFormSubmittedEvent(this.formElement(), false, this.getAccount());
            void this.modal.dismiss(this.preflightForm.value);
        } else if (!this.dom.scrollToInputError(this.content().nativeElement)) {
            void this.dom.showErrorModal('core.errorinvalidform', true);
        }
    }

    private async getForm(rule: string) {
        const data = {
            rule,
            quiz: this.quiz(),
            attempt: this.attempt(),
            prefetch: this.prefetch(),
            siteId: this.getAccount(),
            form: this.preflightForm,
        };
        const isRequired = await this.accessRules.isPreflightCheckRequiredForRule(
            rule,
            data.quiz,
            data.attempt,
            data.prefetch,
            data.siteId,
        );
        const component = isRequired ? await this.accessRules.getPreflightComponent(rule, this.injector) : undefined;

        return component && { component, data };
    }

    private getAccount(): string {
        return this.siteId() || this.sites.getCurrentSiteId();
    }
}
