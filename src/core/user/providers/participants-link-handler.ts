import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOpening } from '@core/course/opening/opening';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreUserProvider } from './user';

/** Opens the links to who takes part in a course. */
@Service()
export class CoreUserParticipantsLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreUserParticipants';
    override featureName = 'CoreCourseOptionsDelegate_CoreUserParticipants';
    override pattern = /\/user\/index\.php/;

    private readonly courseOpening = inject(CoreCourseOpening);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    override isEnabled(
        siteId: string,
        url: string,
        params: Record<string, string>,
        courseId?: number,
    ): boolean | Promise<boolean> {
        const id = parseInt(params['id'], 10) || courseId;

        return !!id && !url.includes('/grade/report/') && this.users.isPluginEnabledForCourse(id, siteId);
    }

    override getActions(
        _siteIds: string[],
        _url: string,
        params: Record<string, string>,
        courseId?: number,
    ): CoreContentLinksAction[] {
        const id = parseInt(params['id'], 10) || courseId!;

        return [
            {
                action: async (siteId, navCtrl) => {
                    if (this.courseProvider.currentViewIsCourse(navCtrl, id)) {
                        return this.courseProvider.selectCourseTab('CoreUserParticipants');
                    }
                    const loading = this.domUtils.showModalLoading();
                    try {
                        const found = await loading.orCancel(this.utils.ignoreErrors(this.courseOpening.getCourse(id, siteId)));
                        await (found
                            ? this.linkHelper.goInSite(
                                  navCtrl,
                                  'CoreCourseSectionPage',
                                  { course: found.course, selectedTab: 'CoreUserParticipants' },
                                  siteId,
                              )
                            : this.linkHelper.goInSite(navCtrl, 'CoreUserParticipantsPage', { courseId: id }, siteId));
                    } finally {
                        loading.dismiss();
                    }
                },
            },
        ];
    }
}
