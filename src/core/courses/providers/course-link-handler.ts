import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';

import type { NavController, NavParams } from '@navigation/nav-controller';
import { CoreError } from '@classes/error';
import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOpening } from '@core/course/opening/opening';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSError } from '@providers/ws';

import { EnrolmentType } from '../constants';
import { CoreCoursesEnrolError, CoreCoursesProvider } from './courses';
import { CoreCoursesEnrolmentWaiter } from './enrolment-waiter';
import { CoreCoursesAnyCourse, CoreCoursesUserCourse } from './records';

/** The user declined, or the reason why the course stays closed was shown. */
class NotOpenedError extends CoreError {}

/** Opens the links to courses, and gets the user in where that is possible. */
@Service()
export class CoreCoursesCourseLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreCoursesCourseLinkHandler';
    override pattern = /((\/enrol\/index\.php)|(\/course\/enrol\.php)|(\/course\/view\.php)).*([?&]id=\d+)/;

    private readonly concerned = inject(CoreConcernedAnswersProvider);
    private readonly courseOpening = inject(CoreCourseOpening);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly enrolmentWaiter = inject(CoreCoursesEnrolmentWaiter);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreCoursesCourseLinkHandler');
    private readonly router = inject(CoreRouter);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    override async isEnabled(siteId: string, _url: string, params: Record<string, string>): Promise<boolean> {
        const courseId = parseInt(params['id'], 10);

        return !!courseId && courseId !== (await this.sites.getSiteHomeId(siteId));
    }

    override getActions(_siteIds: string[], url: string, params: Record<string, string>): CoreContentLinksAction[] {
        const courseId = parseInt(params['id'], 10);
        const pageParams = this.getPageParams(url, params);

        return [
            {
                action: async (siteId = this.sites.getCurrentSiteId(), navCtrl) => {
                    if (siteId !== this.sites.getCurrentSiteId()) {
                        // Only there can the user get into the course.
                        return this.router.goTo({ siteId, url });
                    }
                    if (this.courseProvider.currentViewIsCourse(navCtrl, courseId)) {
                        return this.courseProvider.selectCourseTab('', pageParams);
                    }
                    await this.actionEnrol(courseId, url, pageParams, navCtrl).catch((error: unknown) => {
                        if (!(error instanceof NotOpenedError)) {
                            this.logger.error('The course of a link could not be opened.', error);
                        }
                    });
                },
            },
        ];
    }

    /** Does what a link to the course does. */
    async open(courseId: number, siteId: string, navCtrl?: NavController): Promise<void> {
        const params = { id: String(courseId) };
        const url = (await this.sites.getSite(siteId)).createSiteUrl('/course/view.php', params);
        await this.getActions([siteId], url, params)[0].action(siteId, navCtrl);
    }

    /** Says why the app does not open a link, and that the site may do so in the browser. */
    async offerBrowser(url: string, reason: unknown, siteId: string): Promise<void> {
        const message = this.textUtils.getErrorMessageFromError(reason) || this.translate.instant('core.courses.notenroled');
        const body = this.translate.instant('core.twoparagraphs', {
            p1: message,
            p2: this.translate.instant('core.confirmopeninbrowser'),
        });
        if (await this.utils.promiseWorks(this.domUtils.showConfirm(body))) {
            await (await this.sites.getSite(siteId)).openInBrowserWithAutoLogin(url);
        }
    }

    /** Opens the course, after enrolling the user if need be. Fails when it ends without opening. */
    async actionEnrol(courseId: number, url: string, pageParams: NavParams, navCtrl?: NavController): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        const loading = this.domUtils.showModalLoading();
        let course: CoreCoursesAnyCourse | undefined;
        try {
            course = await this.coursesProvider
                .getUserCourse(courseId)
                .catch(() => this.getIn(courseId, url, siteId, () => loading.dismiss()));
            course ??= await this.courseOpening.getCourse(courseId).then(
                (found) => found.course,
                () => ({ id: courseId }),
            );
        } finally {
            loading.dismiss();
        }
        this.sites.stopIfLeft(siteId);
        if (!navCtrl) {
            this.logger.warn('navCtrl was not passed to actionEnrol');
        }
        await this.courseOpening.openCourse(navCtrl, course, pageParams);
    }

    /** Completes when the user can enrol without choosing how. */
    async canSelfEnrol(courseId: number): Promise<void> {
        const methods = await this.coursesProvider.getCourseEnrolmentMethods(courseId);
        const open = methods.filter(({ type, status }) => type === EnrolmentType.self && status === true);
        if (open.length !== 1) {
            throw new CoreError();
        }
    }

    /** Enrols, asking for the key as long as the site wants another one. */
    async selfEnrol(courseId: number, password?: string): Promise<CoreCoursesUserCourse | undefined> {
        const loading = this.domUtils.showModalLoading();
        try {
            await this.coursesProvider.selfEnrol(courseId, password);

            const course = await this.enrolmentWaiter.wait(courseId);
            this.concerned.announce({ courseId }, this.sites.getCurrentSiteId());
            if (loading.isLeft) {
                throw new NotOpenedError();
            }

            return course;
        } catch (error) {
            loading.dismiss();
            if (!(error instanceof CoreCoursesEnrolError) || error.code !== CoreCoursesProvider.ENROL_INVALID_KEY) {
                throw error;
            }
            if (password) {
                // Read first: the question for the next key would cover it.
                const alert = await this.domUtils.showErrorModal(error);
                await (alert && firstValueFrom(alert.didDismiss, { defaultValue: undefined }));
            }
            const key = await this.domUtils
                .showPrompt(
                    ' ',
                    this.translate.instant('core.courses.selfenrolment'),
                    this.translate.instant('core.courses.password'),
                )
                .catch(() => {
                    throw new NotOpenedError();
                });

            return this.selfEnrol(courseId, key);
        } finally {
            loading.dismiss();
        }
    }

    private getPageParams(url: string, params: Record<string, string>): NavParams {
        const sectionId = params['sectionid'] ? parseInt(params['sectionid'], 10) : null;
        let sectionNumber = params['section'] === undefined ? NaN : parseInt(params['section'], 10);
        if (!sectionId && !sectionNumber) {
            const [, hash] = /#section-(\d+)/.exec(url) ?? [];
            sectionNumber = hash === undefined ? sectionNumber : parseInt(hash, 10);
        }

        return { sectionId, ...(isNaN(sectionNumber) ? {} : { sectionNumber }) };
    }

    /** What can be done for somebody who is not enrolled. Gives the course when they are now, and nothing for a guest. */
    private async getIn(
        courseId: number,
        url: string,
        siteId: string,
        hideLoading: () => void,
    ): Promise<CoreCoursesUserCourse | undefined> {
        try {
            await this.canSelfEnrol(courseId);
        } catch (error) {
            if (await this.canAccessAsGuest(courseId)) {
                return undefined;
            }
            hideLoading();
            if (!(error as Partial<CoreWSError>).isTreated) {
                await this.offerBrowser(url, error, siteId);
            }
            throw new NotOpenedError();
        }

        hideLoading();
        // Nobody else is to be enrolled.
        this.sites.stopIfLeft(siteId);
        const isEnrolLink = url.includes('/enrol/index.php') || url.includes('/course/enrol.php');
        if (!isEnrolLink) {
            const confirmed = await this.utils.promiseWorks(
                this.domUtils.showConfirm(this.translate.instant('core.courses.confirmselfenrol')),
            );
            if (!confirmed) {
                if (await this.canAccessAsGuest(courseId)) {
                    return undefined;
                }
                throw new NotOpenedError();
            }
        }
        try {
            return await this.selfEnrol(courseId);
        } catch (error) {
            if (!(error instanceof NotOpenedError)) {
                void this.domUtils.showErrorModalDefault(error, 'core.courses.errorselfenrol', true);
            }
            throw new NotOpenedError();
        }
    }

    private canAccessAsGuest(courseId: number): Promise<boolean> {
        return this.utils.promiseWorks(this.courseProvider.getSections(courseId, false, true));
    }
}
