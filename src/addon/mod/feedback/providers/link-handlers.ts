import { inject, Injectable, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseModuleBasicInfo } from '@core/course/providers/records';
import type { NavController } from '@navigation/nav-controller';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { toId } from '@singletons/to-id';

import { AddonModFeedbackProvider } from './feedback';
import { AddonModFeedbackHelperProvider } from './feedback-helper';

/** What the links to pages of a questionnaire have in common: the course module, whose id they name. */
@Injectable()
abstract class AddonModFeedbackPageLinkHandler extends CoreContentLinksHandlerBase {
    override featureName = 'CoreCourseModuleDelegate_AddonModFeedback';

    protected readonly links = inject(CoreContentLinksHelperProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly feedbacks = inject(AddonModFeedbackProvider);

    /** Opens the page in an account. */
    protected abstract open(
        module: CoreCourseModuleBasicInfo,
        params: Record<string, string>,
        siteId: string | undefined,
        nav?: NavController,
    ): Promise<void>;

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): CoreContentLinksAction[] {
        return [
            {
                action: async (siteId, nav) => {
                    const loading = this.domUtils.showModalLoading();
                    try {
                        const module = await loading.orCancel(this.courses.getModuleBasicInfo(Number(params.id), siteId));
                        await this.open(module, params, siteId, nav);
                    } catch (error) {
                        void this.domUtils.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
                    } finally {
                        loading.dismiss();
                    }
                },
            },
        ];
    }

    override async isEnabled(siteId: string, _url: string, params: Record<string, string>): Promise<boolean> {
        return params.id !== undefined && this.feedbacks.isPluginEnabled(siteId);
    }
}

@Service()
export class AddonModFeedbackAnalysisLinkHandler extends AddonModFeedbackPageLinkHandler {
    override name = 'AddonModFeedbackAnalysisLinkHandler';
    override pattern = /\/mod\/feedback\/analysis\.php.*([?&]id=\d+)/;

    protected open(module: CoreCourseModuleBasicInfo, _params: object, siteId?: string, nav?: NavController): Promise<void> {
        const params = { module, courseId: module.course, tab: 'analysis' };

        return this.links.goInSite(nav, 'AddonModFeedbackIndexPage', params, siteId);
    }
}

@Service()
export class AddonModFeedbackShowNonRespondentsLinkHandler extends AddonModFeedbackPageLinkHandler {
    override name = 'AddonModFeedbackShowNonRespondentsLinkHandler';
    override pattern = /\/mod\/feedback\/show_nonrespondents\.php.*([?&]id=\d+)/;

    protected open(module: CoreCourseModuleBasicInfo, _params: object, siteId?: string, nav?: NavController): Promise<void> {
        return this.links.goInSite(nav, 'AddonModFeedbackNonRespondentsPage', { module, courseId: module.course }, siteId);
    }
}

@Service()
export class AddonModFeedbackCompleteLinkHandler extends AddonModFeedbackPageLinkHandler {
    override name = 'AddonModFeedbackCompleteLinkHandler';
    override pattern = /\/mod\/feedback\/complete\.php.*([?&](id|gopage)=\d+)/;

    protected open(
        module: CoreCourseModuleBasicInfo,
        { gopage }: Record<string, string>,
        siteId: string | undefined,
        nav?: NavController,
    ): Promise<void> {
        const page = gopage === undefined ? undefined : (toId(gopage) ?? 0);

        return this.links.goInSite(nav, 'AddonModFeedbackFormPage', { module, courseId: module.course, page }, siteId);
    }
}

/** Shows all questions at once, without answering them. */
@Service()
export class AddonModFeedbackPrintLinkHandler extends AddonModFeedbackPageLinkHandler {
    override name = 'AddonModFeedbackPrintLinkHandler';
    override pattern = /\/mod\/feedback\/print\.php.*([?&]id=\d+)/;

    protected open(module: CoreCourseModuleBasicInfo, _params: object, siteId?: string, nav?: NavController): Promise<void> {
        const params = { module, courseId: module.course, preview: true };

        return this.links.goInSite(nav, 'AddonModFeedbackFormPage', params, siteId);
    }
}

/** Opens what somebody has handed in, or the list of all who have. */
@Service()
export class AddonModFeedbackShowEntriesLinkHandler extends AddonModFeedbackPageLinkHandler {
    override name = 'AddonModFeedbackShowEntriesLinkHandler';
    override pattern = /\/mod\/feedback\/show_entries\.php.*([?&](id|showcompleted)=\d+)/;

    private readonly helper = inject(AddonModFeedbackHelperProvider);

    protected open(
        _module: CoreCourseModuleBasicInfo,
        params: Record<string, string>,
        siteId: string | undefined,
        nav?: NavController,
    ): Promise<void> {
        return this.helper.handleShowEntriesLink(nav, params, siteId);
    }
}
