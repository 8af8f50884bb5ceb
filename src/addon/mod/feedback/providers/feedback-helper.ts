import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import type { NavController } from '@navigation/nav-controller';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { readFields } from '../classes/answers';
import type { AddonModFeedbackChoice, AddonModFeedbackFormElement } from '../classes/form-element';
import { isChoiceItem, parseChoices } from '../classes/items';
import { CURRENT_TIME, InfoMode, LINE_SEP, MULTICHOICE_HIDENOSELECT } from '../constants';
import { AddonModFeedbackProvider } from './feedback';
import type { AddonModFeedbackPageResponses, AddonModFeedbackWSItem } from './records';

/** Makes a form of the items of a questionnaire, and answers of that form. Leads to what people have answered. */
@Service()
export class AddonModFeedbackHelperProvider {
    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly times = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /**
     * Makes an element of the form; none for what is not shown.
     *
     * @param preview Whether all pages are shown at once, and not answered.
     */
    getItemForm(item: AddonModFeedbackWSItem, preview = false): AddonModFeedbackFormElement | undefined {
        const value = item.rawValue ?? '';
        switch (item.typ) {
            case 'label':
                return { ...item, template: 'label' };
            case 'info':
                return this.getItemFormInfo(item);
            case 'numeric':
                return this.getItemFormNumeric(item);
            case 'textfield':
            case 'textarea':
                return { ...item, template: item.typ, value };
            case 'multichoice':
            case 'multichoicerated':
                return this.getItemFormMultichoice(item);
            case 'captcha':
                return { ...item, template: 'captcha', value: '' };
            case 'pagebreak':
                return preview ? { ...item } : undefined;
            default:
                return undefined;
        }
    }

    /** Says within which bounds a number must lie. */
    getNumericBoundariesForDisplay(from: number | '', to: number | ''): string {
        const [minimum, maximum] = [from, to].map((bound) => this.utils.formatFloat(bound));
        if (from !== '' && to !== '') {
            return this.translate.instant('addon.mod_feedback.numberbetween', { $a: { minimum, maximum } });
        }
        if (from !== '') {
            return this.translate.instant('addon.mod_feedback.minimal', { $a: minimum });
        }

        return to === '' ? '' : this.translate.instant('addon.mod_feedback.maximal', { $a: maximum });
    }

    /** Gives the answers on a page as the site's own form would send them, and notes in the elements what is wrong with them. */
    getPageItemsResponses(elements: AddonModFeedbackFormElement[]): AddonModFeedbackPageResponses {
        const responses: AddonModFeedbackPageResponses = {};
        for (const element of elements) {
            element.hasError = false;
            if (element.typ === 'captcha') {
                Object.assign(responses, {
                    [`captcha_${element.id}`]: 1,
                    'g-recaptcha-response': element.value ?? '',
                    recaptcha_element: 'dummyvalue',
                });
                element.isEmpty = element.required && !element.value;
            } else if (element.hasvalue) {
                const isAnswered = isChoiceItem(element) ? this.addChoice(element, responses) : this.addText(element, responses);
                element.isEmpty = element.required && !isAnswered;
            }
        }

        return responses;
    }

    /** What the user answered on a page, for them to read, as HTML. */
    async describeAnswers(feedbackId: number, responses: AddonModFeedbackPageResponses, siteId?: string): Promise<string> {
        const readingStrategy = CoreSitesReadingStrategy.PreferCache;
        const items = await this.feedbacks.getItems(feedbackId, { siteId, readingStrategy });
        const answers = readFields(items, [responses]);

        return items
            .filter(({ typ }) => typ !== 'info')
            .flatMap((item) => {
                const answer = this.describeAnswer(item, answers.get(Number(item.id)));

                return answer ? `<p>${item.name}<br>${answer}</p>` : [];
            })
            .join('');
    }

    /** Adds people's pictures to records of them. Who cannot be asked about stays without. */
    async addImageProfileToAttempts<Entry extends { userid?: number; courseid: number; profileimageurl?: string }>(
        entries: Entry[],
        courseId: number,
        siteId?: string,
    ): Promise<Entry[]> {
        return Promise.all(
            entries.map(async (entry) => {
                const profile = entry.userid
                    ? await this.users.getProfile(entry.userid, entry.courseid || courseId, true, siteId).catch(() => undefined)
                    : undefined;

                return profile ? { ...entry, profileimageurl: profile.profileimageurl } : entry;
            }),
        );
    }

    /** Opens the list of those who have answered, or of those who have not. */
    async openFeature(
        feature: 'Respondents' | 'NonRespondents',
        nav: NavController,
        module: Pick<CoreCourseModuleData, 'id' | 'instance'>,
        courseId: number,
        group = 0,
    ): Promise<void> {
        const params = { module, courseId, group };
        await (feature === 'Respondents'
            ? nav.push('AddonModFeedbackRespondentsPage', params)
            : nav.push('AddonModFeedbackNonRespondentsPage', params));
    }

    /**
     * Opens what somebody has handed in, or the list of all who have. Fails if it cannot be found.
     *
     * @param params The parameters of the address of a page that shows the same on the site.
     */
    async handleShowEntriesLink(
        nav: NavController | undefined,
        params: Record<string, string>,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            const module = await loading.orCancel(this.courses.getModuleBasicInfo(Number(params.id), siteId));
            const { id: moduleId, course: courseId } = module;
            if (params.showcompleted === undefined) {
                await this.links.goInSite(nav, 'AddonModFeedbackRespondentsPage', { module, courseId }, siteId);

                return;
            }
            const feedbackId = Number(module.instance);
            const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
            const attempt = await loading.orCancel(
                this.feedbacks.getAttempt(feedbackId, params.showcompleted, { cmId: moduleId, readingStrategy, siteId }),
            );
            const attemptParams = { moduleId, attempt, feedbackId, courseId };
            await this.links.goInSite(nav, 'AddonModFeedbackAttemptPage', attemptParams, siteId);
        } finally {
            loading.dismiss();
        }
    }

    private getItemFormInfo(item: AddonModFeedbackWSItem): AddonModFeedbackFormElement | undefined {
        const { rawValue, otherdata } = item;
        switch (parseInt(item.presentation, 10)) {
            case InfoMode.responseTime: {
                // While it waits to be sent, the answer is what the site will put the time in place of.
                const seconds = Number(rawValue) || undefined;

                return {
                    ...item,
                    template: 'label',
                    value: CURRENT_TIME,
                    presentation: this.textUtils.escapeHTML(this.times.userDate(seconds && seconds * 1000)),
                };
            }
            case InfoMode.course:
            case InfoMode.category:
                return { ...item, template: 'label', value: rawValue ?? otherdata ?? '', presentation: otherdata ?? '' };
            default:
                return undefined;
        }
    }

    private getItemFormNumeric(item: AddonModFeedbackWSItem): AddonModFeedbackFormElement {
        const [rangefrom, rangeto] = [0, 1].map((index) => {
            const bound = parseFloat(item.presentation.split(LINE_SEP)[index]);

            return isNaN(bound) ? '' : bound;
        });
        const text = String(item.rawValue ?? '').trim();
        // "1,250" is no 1: what could not be read as a number is still there to be mended.
        const value = /\d/.test(text) && Number.isFinite(Number(text)) ? Number(text) : text;

        return {
            ...item,
            template: 'numeric',
            rangefrom,
            rangeto,
            value,
            postfix: this.getNumericBoundariesForDisplay(rangefrom, rangeto),
        };
    }

    private getItemFormMultichoice(item: AddonModFeedbackWSItem): AddonModFeedbackFormElement {
        const { subtype, choices: parsed } = parseChoices(item);
        const raw = String(item.rawValue ?? '');
        const chosen = raw.split(LINE_SEP).map(Number);
        const choices = parsed.map(({ text, weight }, index): AddonModFeedbackChoice => ({
            value: index + 1,
            label:
                weight === undefined ? text : this.translate.instant('addon.mod_feedback.ratedchoice', { $a: { weight, text } }),
            ...(subtype === 'c' && { checked: chosen.includes(index + 1) }),
        }));
        const offersNone = subtype === 'd' || (subtype === 'r' && !item.options?.includes(MULTICHOICE_HIDENOSELECT));
        if (offersNone) {
            const label = subtype === 'd' ? '' : this.translate.instant('addon.mod_feedback.not_selected');
            choices.unshift({ value: 0, label });
        }
        const value = subtype === 'c' ? raw : parseInt(raw, 10);

        return {
            ...item,
            template: `multichoice-${subtype}`,
            subtype,
            choices,
            value: Number.isNaN(value) ? (offersNone ? 0 : '') : value,
        };
    }

    /** Adds the fields of a choice. Gives whether anything was chosen. */
    private addChoice(element: AddonModFeedbackFormElement, responses: AddonModFeedbackPageResponses): boolean {
        const { id, typ, subtype, choices = [], value } = element;
        const name = `${typ}_${id}`;
        if (typ === 'multichoice' && subtype === 'c') {
            responses[`${name}[0]`] = 0;
            for (const choice of choices) {
                responses[`${name}[${choice.value}]`] = choice.checked ? choice.value : 0;
            }

            return choices.some(({ checked }) => checked);
        }
        responses[typ === 'multichoice' && subtype !== 'r' ? `${name}[0]` : name] = value || 0;

        return !!Number(value);
    }

    private addText(element: AddonModFeedbackFormElement, responses: AddonModFeedbackPageResponses): boolean {
        const { id, typ, value: typed = '', rangefrom = '', rangeto = '' } = element;
        const number = typ === 'numeric' ? this.utils.unformatFloat(typed, true) : '';
        const value = typ === 'numeric' && number !== false ? number : typed;
        responses[`${typ}_${id}`] = value;
        element.hasError =
            number === false ||
            (number !== '' && ((rangefrom !== '' && number < rangefrom) || (rangeto !== '' && number > rangeto)));

        return value !== '';
    }

    /** HTML, as the texts of choices are. */
    private describeAnswer(item: AddonModFeedbackWSItem, answer: string | number = ''): string {
        if (!isChoiceItem(item)) {
            return this.textUtils.escapeHTML(answer);
        }
        const { choices } = parseChoices(item);

        return String(answer)
            .split(LINE_SEP)
            .flatMap((number) => choices[Number(number) - 1]?.text.trim() ?? [])
            .join('\n');
    }
}
