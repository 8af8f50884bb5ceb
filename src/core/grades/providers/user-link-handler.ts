import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { toId } from '@singletons/to-id';

import { CoreGradesProvider } from './grades';
import { CoreGradesHelperProvider } from './grades-helper';

/** Opens the links to the grades of a user in a course. */
@Service()
export class CoreGradesUserLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreGradesUserLinkHandler';
    override pattern = /\/grade\/report(\/user)?\/index.php/;

    private readonly grades = inject(CoreGradesProvider);
    private readonly gradesHelper = inject(CoreGradesHelperProvider);

    override isEnabled(
        siteId: string,
        _url: string,
        params: Record<string, string>,
        courseId?: number,
    ): boolean | Promise<boolean> {
        const id = courseId || toId(params['id']);

        return !!id && this.grades.isPluginEnabledForCourse(id, siteId);
    }

    /** @param data Of the notification that the link is from, if it is from one: `cmid` names the activity. */
    override getActions(
        _siteIds: string[],
        _url: string,
        params: Record<string, string>,
        courseId?: number,
        data?: { cmid?: number | string },
    ): CoreContentLinksAction[] {
        const id = courseId || toId(params['id'])!;

        return [
            {
                action: (siteId, navCtrl) =>
                    this.gradesHelper.goToGrades(id, toId(params['userid']), toId(data?.cmid), navCtrl, siteId),
            },
        ];
    }
}
