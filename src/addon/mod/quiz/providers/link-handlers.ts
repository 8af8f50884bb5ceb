import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksModuleGradeHandler } from '@core/contentlinks/classes/module-grade-handler';
import { courseIdOf, modulePagePattern } from '@core/contentlinks/classes/module-pattern';
import type { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { toId } from '@singletons/to-id';

import { AddonModQuizProvider } from './quiz';
import { AddonModQuizHelperProvider } from './quiz-helper';

/** Opens the links to the grade that somebody has in a quiz. */
@Service()
export class AddonModQuizGradeLinkHandler extends CoreContentLinksModuleGradeHandler {
    override readonly name = 'AddonModQuizGradeLinkHandler';

    private readonly quizzes = inject(AddonModQuizProvider);

    constructor() {
        super(inject(CoreCourseNavigation), inject(CoreDomUtilsProvider), inject(CoreSitesProvider), 'AddonModQuiz', 'quiz');
    }

    override isEnabled(siteId: string): Promise<boolean> {
        return this.quizzes.isPluginEnabled(siteId);
    }
}

/** Opens the links to the review of an attempt. */
@Service()
export class AddonModQuizReviewLinkHandler extends CoreContentLinksHandlerBase {
    override readonly name = 'AddonModQuizReviewLinkHandler';
    override readonly featureName = 'CoreCourseModuleDelegate_AddonModQuiz';
    override readonly pattern = modulePagePattern('quiz', 'review', 'attempt');

    private readonly helper = inject(AddonModQuizHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);

    override isEnabled(siteId: string): Promise<boolean> {
        return this.quizzes.isPluginEnabled(siteId);
    }

    override getActions(
        _siteIds: string[],
        _url: string,
        params: Record<string, string>,
        courseId?: number,
        data?: { instance?: unknown },
    ): CoreContentLinksAction[] {
        const { attempt, page } = params;
        const quizId = toId(data?.instance);

        return [
            {
                action: (siteId, navCtrl) =>
                    this.helper.handleReviewLink(
                        navCtrl,
                        parseInt(attempt, 10),
                        parseInt(page, 10),
                        courseIdOf(params, courseId),
                        quizId,
                        siteId,
                    ),
            },
        ];
    }
}
