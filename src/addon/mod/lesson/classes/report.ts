import { CoreTextUtils } from '@providers/utils/text';

import type {
    AddonModLessonAttemptsOverview,
    AddonModLessonAttemptsOverviewStudent,
    AddonModLessonUserRetakePageRecord,
} from '../providers/records';
import { isSet } from './flag';

/** An answer in a report. All texts are HTML, but for what stands in fields and buttons. */
export type AddonModLessonReportAnswer =
    | { kind: 'button'; button: string; content: string }
    | { kind: 'choice'; isChecked: boolean; isHighlighted: boolean; content: string }
    | { kind: 'field'; value: string; content: string }
    | { kind: 'html'; content: string };

/** Sites give a best grade of 0 to whoever has none: all who are still at work, and everybody where a lesson gives no scores. */
export const listStudents = ({
    lessonscored,
    students = [],
}: Partial<AddonModLessonAttemptsOverview> = {}): AddonModLessonAttemptsOverviewStudent[] =>
    students.map((student) => {
        const isScored =
            isSet(lessonscored ?? true) && student.attempts.some(({ grade }) => grade !== null && grade !== undefined);

        return { ...student, bestgrade: isScored ? student.bestgrade : undefined };
    });

/** Reads how a site draws an answer. */
export function readAnswer(html: string): AddonModLessonReportAnswer {
    const element = CoreTextUtils.instance.convertToElement(html);
    const button = element.querySelector<HTMLInputElement>('input[type=button]');
    const box = element.querySelector<HTMLInputElement>('input[type=checkbox][name*=answer]');
    const field = element.querySelector<HTMLInputElement | HTMLSelectElement>('input[type=number], input[type=text], select');
    const isHighlighted = !!element.querySelector('.highlight');
    (button ?? box ?? field)?.remove();
    const content = element.innerHTML.trim();
    if (button) {
        return { kind: 'button', button: button.value, content };
    }
    if (box) {
        return { kind: 'choice', isChecked: box.checked, isHighlighted, content };
    }
    if (!field) {
        return { kind: 'html', content: html };
    }
    const chosen = field.localName === 'select' ? (field as HTMLSelectElement).selectedOptions[0]?.text : field.value;

    return { kind: 'field', value: chosen ?? '', content };
}

/** Whether a page of a report asks something: only questions have a score, or tell how many have chosen what. */
export function answerPageIsQuestion({ answerdata }: AddonModLessonUserRetakePageRecord): boolean {
    return !!answerdata && (!!answerdata.score || !!answerdata.answers?.some(([, statistic]) => statistic));
}
