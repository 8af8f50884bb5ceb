import { Type } from '@angular/core';

import { CoreQuestionBaseHandler } from '@core/question/classes/base-question-handler';

import type { CoreSitePluginsHandlerOrigin } from '../../providers/kinds';

/** A type of questions. What its script does not judge is left to the site. */
export class CoreSitePluginsQuestionHandler extends CoreQuestionBaseHandler {
    readonly name: string;
    readonly type: string;

    constructor({ name, key }: CoreSitePluginsHandlerOrigin) {
        super();
        this.name = name;
        this.type = key;
    }

    /** What scripts keep to themselves, they add when it is sent. */
    hidesAnswers(): boolean {
        return 'prepareAnswers' in this;
    }

    /** Nobody knows what its fields hold in the beginning. */
    mayBeFilledIn(): boolean {
        return true;
    }

    override async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/question/question')).CoreSitePluginsQuestionComponent;
    }
}
