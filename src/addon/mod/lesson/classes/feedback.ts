import { CoreTextUtils } from '@providers/utils/text';

/** What is said to an answer. All texts are HTML. */
export interface AddonModLessonFeedback {
    /** Stands alone, or above the answers. */
    text: string;
    /** What the learner gave, and what is said to that. */
    answers: { answer: string; response: string }[];
}

/** Reads what a site says to an answer. It repeats the question too, which is left out: videos in it would be there twice. */
export function readFeedback(html = ''): AddonModLessonFeedback {
    const element = CoreTextUtils.instance.convertToElement(html);
    element.querySelector('.generalbox.boxaligncenter')?.remove();
    const given = element.querySelector('.studentanswer');
    if (!given) {
        return { text: element.innerHTML.trim(), answers: [] };
    }
    const answers: AddonModLessonFeedback['answers'] = [];
    // Not every site draws a table for it.
    const cells = given.querySelector('table') ? given.querySelectorAll('td') : [given];
    for (const cell of cells) {
        const last = answers.at(-1);
        if (last && cell.classList.contains('response')) {
            last.response = removeHeading(cell);
        } else if (cell.childNodes.length) {
            answers.push({ answer: cell.innerHTML.trim(), response: '' });
        }
    }

    return { text: element.querySelector('.box.feedback')?.innerHTML.trim() ?? '', answers };
}

/** The same as one text. */
export const writeFeedback = ({ answers, text }: AddonModLessonFeedback = { answers: [], text: '' }): string =>
    [text, ...answers.flatMap(({ answer, response }) => [answer, response])]
        .filter(Boolean)
        .map((part) => `<div>${part}</div>`)
        .join('');

/** The look says already that this is the response. */
function removeHeading(cell: Element): string {
    const heading = cell.firstElementChild;
    const end = heading?.nextElementSibling;
    if (heading?.localName === 'em' && end?.localName === 'br') {
        while (cell.firstChild !== end) {
            cell.firstChild!.remove();
        }
        end.remove();
    }

    return cell.innerHTML.trim();
}
