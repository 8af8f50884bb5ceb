import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';

import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import type { CoreQuestionField, CoreQuestionRecord } from '@core/question/providers/records';

import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '../../classes/compile-init-component';

/** A question whose type a plug-in brings. */
@Component({
    selector: 'core-site-plugins-question',
    template: COMPILE_INIT_TEMPLATE,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCompileHtmlComponent],
})
export class CoreSitePluginsQuestionComponent extends CoreSitePluginsCompileInitComponent {
    readonly question = input<CoreQuestionRecord>();
    readonly component = input<string>();
    readonly componentId = input<number>();
    readonly attemptId = input<number>();
    readonly offlineEnabled = input(false);
    readonly buttonClicked = output<CoreQuestionField>();
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites use this name
    readonly onAbort = output<void>();

    protected readonly inputs = computed(() => ({
        question: this.question(),
        component: this.component(),
        componentId: this.componentId(),
        attemptId: this.attemptId(),
        offlineEnabled: this.offlineEnabled(),
        buttonClicked: this.buttonClicked,
        onAbort: this.onAbort,
    }));
    protected readonly handlerName = computed(() => {
        const question = this.question();

        return question && this.findHandlerName(question);
    });

    protected readonly types = inject(CoreQuestionDelegate);

    protected findHandlerName({ type }: CoreQuestionRecord): string | undefined {
        return this.types.getHandlerName(`qtype_${type}`);
    }
}
