import { ChangeDetectionStrategy, Component, inject } from '@angular/core';

import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { CoreQuestionBehaviourDelegate } from '@core/question/providers/behaviour-delegate';
import type { CoreQuestionRecord } from '@core/question/providers/records';

import { COMPILE_INIT_TEMPLATE } from '../../classes/compile-init-component';
import { CoreSitePluginsQuestionComponent } from '../question/question';

/** What a behaviour that a plug-in brings adds to a question. */
@Component({
    selector: 'core-site-plugins-question-behaviour',
    template: COMPILE_INIT_TEMPLATE,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCompileHtmlComponent],
})
export class CoreSitePluginsQuestionBehaviourComponent extends CoreSitePluginsQuestionComponent {
    private readonly behaviours = inject(CoreQuestionBehaviourDelegate);

    /** The type of the question may have chosen another behaviour than the attempt prefers. */
    protected override findHandlerName(question: CoreQuestionRecord): string | undefined {
        const behaviour = this.types.getBehaviourForQuestion(question, question.preferredBehaviour ?? '');

        return this.behaviours.getHandlerName(behaviour);
    }
}
