import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModLessonCheckResult } from '../classes/check-answer';
import type { AddonModLessonFeedback } from '../classes/feedback';
import { isSet } from '../classes/flag';
import type { AddonModLessonGradeInfo } from '../classes/grade';
import { LessonPageKind, MULTIANSWER_DELIMITER } from '../constants';
import { AddonModLessonProvider } from './lesson';
import type {
    AddonModLessonAccessInfo,
    AddonModLessonEolPageDataEntry,
    AddonModLessonLessonRecord,
    AddonModLessonMessageRecord,
    AddonModLessonPageRecord,
    AddonModLessonPossibleJumps,
} from './records';

/** Says what a site would say in a lesson. */
@Service()
export class AddonModLessonWords {
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    say(name: string, value?: number | Record<string, number>): string {
        const $a = typeof value === 'object' ? this.writeAll(value) : value;

        return this.translate.instant(`addon.mod_lesson.${name}`, { $a });
    }

    /** Numbers as people of the language write them. */
    private writeAll(numbers: Record<string, number>): Record<string, string> {
        return Object.fromEntries(Object.entries(numbers).map(([name, number]) => [name, this.utils.formatFloat(number)]));
    }

    /**
     * What the learner reads after an answer; nothing if the lesson goes on without a word.
     *
     * @param attempts How often the question was answered by now.
     * @param isCounted Whether the answer is kept for the site.
     */
    getFeedback(
        lesson: AddonModLessonLessonRecord,
        { qoption, qtype }: AddonModLessonPageRecord,
        { correctanswer, isLeftToSite, response, studentanswer }: AddonModLessonCheckResult,
        attempts: number,
        isCounted: boolean,
    ): AddonModLessonFeedback | undefined {
        if (isLeftToSite) {
            const answers = [{ answer: studentanswer, response: '' }];

            return { text: isCounted ? this.translate.instant('addon.mod_feedback.sentlater') : '', answers };
        }
        const isEssay = Number(qtype) === LessonPageKind.essay;
        const canTryAgain = isSet(lesson.review) && !correctanswer && !isEssay;
        if (!response && !isSet(lesson.feedback) && !canTryAgain) {
            return undefined;
        }
        const usual = isEssay ? 'defaultessayresponse' : correctanswer ? 'thatsthecorrectanswer' : 'thatsthewronganswer';
        const split = (text: string) => (isSet(qoption) ? (text ? text.split(MULTIANSWER_DELIMITER) : []) : [text]);
        const responses = split(response || this.say(usual));

        return {
            text: canTryAgain ? this.say(attempts === 1 ? 'firstwrong' : 'secondpluswrong') : '',
            answers: split(studentanswer).map((answer, index) => ({ answer, response: responses[index] ?? '' })),
        };
    }

    /** The question and the answer, for the learner to keep should the site refuse it. */
    getReadable({ title = '' }: AddonModLessonPageRecord, { studentanswer }: AddonModLessonCheckResult): string {
        const question = this.texts.escapeHTML(this.texts.cleanTags(title));

        return `<p>${question}</p><p>${studentanswer.replaceAll(MULTIANSWER_DELIMITER, '<br>')}</p>`;
    }

    describeScore({ custom }: AddonModLessonLessonRecord, { attempts, earned, isOpen, total }: AddonModLessonGradeInfo): string {
        if (isOpen) {
            return '';
        }

        return isSet(custom)
            ? this.say('ongoingcustom', { score: earned, currenthigh: total })
            : this.say('ongoingnormal', { correct: earned, viewed: attempts });
    }

    /** What works otherwise for those who teach. */
    getTeacherMessages(
        { canmanage }: AddonModLessonAccessInfo,
        { timelimit }: AddonModLessonLessonRecord,
        jumps: AddonModLessonPossibleJumps,
    ): AddonModLessonMessageRecord[] {
        const names = [
            ...(this.lessons.lessonDisplayTeacherWarning(jumps) ? ['teacherjumpwarning'] : []),
            ...(timelimit ? ['teachertimerwarning'] : []),
        ];

        return isSet(canmanage) ? names.map((name) => ({ message: this.say(name) })) : [];
    }

    /** What a retake came to, one fact after another. There is no score while the site has yet to judge an answer. */
    describeGrade(
        { custom, grade: max = 0 }: AddonModLessonLessonRecord,
        { earned, grade, isOpen, nquestions, total }: AddonModLessonGradeInfo,
    ): AddonModLessonEolPageDataEntry[] {
        const viewed = this.describeEnd('numberofpagesviewed', nquestions);
        if (isOpen) {
            return [viewed];
        }
        const points = this.say('pointsearned', { score: earned, currenthigh: total });
        const inAll = { grade: Number(((grade * max) / 100).toFixed(1)), total: max };

        return [
            viewed,
            { ...this.describeEnd('numberofcorrectanswers', earned), ...(isSet(custom) && { message: points }) },
            ...(max > 0 ? [this.describeEnd('yourcurrentgradeisoutof', inAll)] : []),
        ];
    }

    describeEnd(name: string, value: number | Record<string, number> | true = true): AddonModLessonEolPageDataEntry {
        return { name, value, message: this.say(name, value === true ? undefined : value) };
    }
}
