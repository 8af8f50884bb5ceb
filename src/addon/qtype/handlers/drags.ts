import { Injector, Service, Type } from '@angular/core';

import { extractScripts } from '@core/question/classes/question-html';
import type { CoreQuestionAnswers, CoreQuestionJudgement, CoreQuestionRecord } from '@core/question/providers/records';

import { findMarkerPicture } from '../classes/drag-layouts';
import { isGiven } from './calculated';
import { AddonQtypePartsHandler } from './gaps';

/** Words to put into the gaps of a text. */
@Service()
export class AddonQtypeDdwtosHandler extends AddonQtypePartsHandler {
    readonly name = 'AddonQtypeDdwtos';
    readonly type = 'qtype_ddwtos';

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await import('../components/drag/text')).AddonQtypeDdwtosComponent;
    }
}

/** Words and pictures to put onto a picture. */
@Service()
export class AddonQtypeDdImageOrTextHandler extends AddonQtypePartsHandler {
    readonly name = 'AddonQtypeDdImageOrText';
    readonly type = 'qtype_ddimageortext';

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await import('../components/drag/picture-places')).AddonQtypeDdImageOrTextComponent;
    }
}

/** Markers that point at something in a picture. */
@Service()
export class AddonQtypeDdMarkerHandler extends AddonQtypePartsHandler {
    readonly name = 'AddonQtypeDdMarker';
    readonly type = 'qtype_ddmarker';

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await import('../components/drag/markers')).AddonQtypeDdMarkerComponent;
    }

    /** Nobody knows how many markers are wanted: one is an answer. */
    override isCompleteResponse(_question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        return Object.values(answers).some(isGiven) ? 1 : 0;
    }

    override isGradableResponse(question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        return this.isCompleteResponse(question, answers);
    }

    /** Later sites name the picture in a script only. */
    getAdditionalDownloadableFiles(question: CoreQuestionRecord, usageId: number): string[] {
        // The question keeps its scripts: it may be shown yet.
        const copy = { ...question };
        extractScripts(copy, usageId);
        const picture = findMarkerPicture(copy);

        return picture ? [picture] : [];
    }
}
