import { inject, Injector } from '@angular/core';

import { AddonCalendarProvider } from '@addon/calendar/providers/calendar';
import { CoreBlockOnlyTitleComponent } from '@core/block/components/only-title-block/only-title-block';
import type { CoreBlockHandlerData, CoreCourseBlock } from '@core/block/providers/records';

import { AddonBlockDeclaredHandler } from './declared-handler';

type Target = Pick<CoreBlockHandlerData, 'link' | 'linkParams'>;

/** A block that is a title, which opens a page of the app. */
class AddonBlockTitleLinkHandler extends AddonBlockDeclaredHandler {
    constructor(
        blockName: string,
        type: string,
        readonly featureNames: readonly string[],
        private readonly getTarget: (contextLevel: string, instanceId: number) => Target,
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
    const toCalendar = (contextLevel: string, courseId: number, inMonthView: Record<string, unknown>): Target => {
        const linkParams = contextLevel === 'course' ? { courseId } : {};

        return calendar.canViewMonthInSite()
            ? { link: 'AddonCalendarIndexPage', linkParams: { ...linkParams, ...inMonthView } }
            : { link: 'AddonCalendarListPage', linkParams };
    };
    /** On the dashboard there is no course, and the id is that of the user. */
    const toReport = (contextLevel: string, courseId: number): Target =>
        contextLevel === 'course' ? { link: 'AddonCourseCompletionReportPage', linkParams: { courseId } } : {};

    const calendarFeatures = ['CoreMainMenuDelegate_AddonCalendar'];

    return [
        new AddonBlockTitleLinkHandler('calendar_month', 'CalendarMonth', calendarFeatures, (level, id) =>
            toCalendar(level, id, {}),
        ),
        new AddonBlockTitleLinkHandler('calendar_upcoming', 'CalendarUpcoming', calendarFeatures, (level, id) =>
            toCalendar(level, id, { upcoming: true }),
        ),
        new AddonBlockTitleLinkHandler('comments', 'Comments', ['NoDelegate_CoreComments'], (contextLevel, instanceId) => ({
            link: 'CoreCommentsViewerPage',
            linkParams: { contextLevel, instanceId, componentName: 'block_comments', area: 'page_comments', itemId: 0 },
        })),
        new AddonBlockTitleLinkHandler('completionstatus', 'CompletionStatus', [], toReport),
        new AddonBlockTitleLinkHandler('lp', 'LearningPlans', ['CoreMainMenuDelegate_AddonCompetency'], () => ({
            link: 'AddonCompetencyPlanListPage',
        })),
        new AddonBlockTitleLinkHandler(
            'private_files',
            'PrivateFiles',
            ['CoreMainMenuDelegate_AddonFiles', 'AddonFilesPrivateFiles'],
            () => ({
                link: 'AddonFilesListPage',
                linkParams: { root: 'my' },
            }),
        ),
        new AddonBlockTitleLinkHandler('selfcompletion', 'SelfCompletion', [], toReport),
    ];
}
