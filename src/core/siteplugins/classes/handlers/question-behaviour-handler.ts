import { Type } from '@angular/core';

import { CoreQuestionBehaviourBaseHandler } from '@core/question/providers/behaviour-delegate';

import type { CoreSitePluginsHandlerOrigin } from '../../providers/kinds';

/** A way in which questions are attempted. */
export class CoreSitePluginsQuestionBehaviourHandler extends CoreQuestionBehaviourBaseHandler {
    override readonly name: string;
    override readonly type: string;
    private readonly hasTemplate: boolean;

    constructor({ name, key, content }: CoreSitePluginsHandlerOrigin) {
        super();
        this.name = name;
        this.type = key;
        this.hasTemplate = !!content?.templates?.length;
    }

    override async handleQuestion(): Promise<Type<unknown>[] | undefined> {
        return this.hasTemplate
            ? [(await import('../../components/question-behaviour/question-behaviour')).CoreSitePluginsQuestionBehaviourComponent]
            : undefined;
    }
}
