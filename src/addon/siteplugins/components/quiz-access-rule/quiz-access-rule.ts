import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import type { FormGroup } from '@angular/forms';

import { AddonModQuizAccessRuleDelegate } from '@addon/mod/quiz/providers/access-rules-delegate';
import type { AddonModQuizAttemptWSData, AddonModQuizQuizWSData } from '@addon/mod/quiz/providers/records';
import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '@core/siteplugins/classes/compile-init-component';

/** What a rule that a plug-in brings asks before an attempt. Its template adds the controls to the form. */
@Component({
    selector: 'core-site-plugins-quiz-access-rule',
    template: COMPILE_INIT_TEMPLATE,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCompileHtmlComponent],
})
export class CoreSitePluginsQuizAccessRuleComponent extends CoreSitePluginsCompileInitComponent {
    readonly rule = input('');
    readonly quiz = input<AddonModQuizQuizWSData>();
    /** Absent for a new one. */
    readonly attempt = input<AddonModQuizAttemptWSData>();
    /** Whether the quiz is being downloaded. */
    readonly prefetch = input(false);
    readonly siteId = input<string>();
    readonly form = input<FormGroup>();

    protected readonly inputs = computed(() => ({
        rule: this.rule(),
        quiz: this.quiz(),
        attempt: this.attempt(),
        prefetch: this.prefetch(),
        siteId: this.siteId(),
        form: this.form(),
    }));
    protected readonly handlerName = computed(() => this.rules.getHandlerName(this.rule()));

    private readonly rules = inject(AddonModQuizAccessRuleDelegate);
}
