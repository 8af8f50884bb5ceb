import { inject, Injector } from '@angular/core';

import { AddonCalendarProvider } from '@addon/calendar/providers/calendar';
import { AddonCompetencyProvider } from '@addon/competency/providers/competency';
import { AddonFilesProvider } from '@addon/files/providers/files';
import { CoreBlockOnlyTitleComponent } from '@core/block/components/only-title-block/only-title-block';
import type { CoreBlockHandlerData, CoreCourseBlock } from '@core/block/providers/records';
import { CoreCommentsProvider } from '@core/comments/providers/comments';

import { AddonBlockDeclaredHandler } from './declared-handler';

type Target = Pick<CoreBlockHandlerData, 'link' | 'linkParams'>;

/** A block that is a title, which opens a page of the app. */
class AddonBlockTitleLinkHandler extends AddonBlockDeclaredHandler {
    /** @param isEnabled Whether the site has what the page shows. */
    constructor(
        blockName: string,
        type: string,
        private readonly getTarget: (contextLevel: string, instanceId: number) => Target,
        override readonly isEnabled: () => boolean | Promise<boolean> = () => true,
    ) {
        super(blockName, type);
    }

    override getDisplayData(
        _injector: Injector,
        _block: CoreCourseBlock,
        contextLevel: string,
        instanceId: number,
    ): CoreBlockHandlerData {
        return {
            title: this.pluginName,
            class: this.styleClass,
            component: CoreBlockOnlyTitleComponent,
            ...this.getTarget(contextLevel, instanceId),
        };
    }
}

export function createTitleLinkHandlers(): AddonBlockDeclaredHandler[] {
    const calendar = inject(AddonCalendarProvider);
    const comments = inject(CoreCommentsProvider);
    const competencies = inject(AddonCompetencyProvider);
    const files = inject(AddonFilesProvider);
    const toCalendar = (contextLevel: string, courseId: number, inMonthView: Record<string, unknown>): Target => {
        const linkParams = contextLevel === 'course' ? { courseId } : {};

        return calendar.canViewMonthInSite()
            ? { link: 'AddonCalendarIndexPage', linkParams: { ...linkParams, ...inMonthView } }
            : { link: 'AddonCalendarListPage', linkParams };
    };
    /** On the dashboard there is no course, and the id is that of the user. */
    const toReport = (contextLevel: string, courseId: number): Target =>
        contextLevel === 'course' ? { link: 'AddonCourseCompletionReportPage', linkParams: { courseId } } : {};

    const hasCalendar = () => !calendar.isCalendarDisabledInSite();

    return [
        new AddonBlockTitleLinkHandler('calendar_month', 'CalendarMonth', (level, id) => toCalendar(level, id, {}), hasCalendar),
        new AddonBlockTitleLinkHandler(
            'calendar_upcoming',
            'CalendarUpcoming',
            (level, id) => toCalendar(level, id, { upcoming: true }),
            hasCalendar,
        ),
        new AddonBlockTitleLinkHandler(
            'comments',
            'Comments',
            (contextLevel, instanceId) => ({
                link: 'CoreCommentsViewerPage',
                linkParams: { contextLevel, instanceId, componentName: 'block_comments', area: 'page_comments', itemId: 0 },
            }),
            () => !comments.areCommentsDisabledInSite(),
        ),
        new AddonBlockTitleLinkHandler('completionstatus', 'CompletionStatus', toReport),
        new AddonBlockTitleLinkHandler(
            'lp',
            'LearningPlans',
            () => ({ link: 'AddonCompetencyPlanListPage' }),
            async () => !(await competencies.allCompetenciesDisabled()),
        ),
        new AddonBlockTitleLinkHandler(
            'private_files',
            'PrivateFiles',
            () => ({ link: 'AddonFilesListPage', linkParams: { root: 'my' } }),
            () => files.canViewPrivateFiles(),
        ),
        new AddonBlockTitleLinkHandler('selfcompletion', 'SelfCompletion', toReport),
    ];
}
