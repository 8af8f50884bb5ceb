// Pages of lessons as the site draws them.
import { MULTIANSWER_DELIMITER } from '../../../src/addon/mod/lesson/constants.ts';
import type { Call } from '../../call.ts';
import type { Module } from '../../state.ts';
import { escapeHtml, type Verdict } from './judge.ts';
import type { Page } from './pages.ts';
import { retakesAt } from './retakes.ts';
import { say } from './texts.ts';

/**
 * Names and values go in as they are, without escaping. The callers here pass numbers and fixed
 * words.
 */
const hidden = (fields: Record<string, string | number>): string =>
    Object.entries(fields)
        .map(([name, value]) => `<input type="hidden" name="${name}" value="${value}">`)
        .join('');

/** The whole page, with the form that belongs to it. */
export function drawPage(call: Call, module: Module, page: Page): string {
    const fields = hidden({ id: module.id, pageid: page.id, sesskey: 'demo' });
    if (page.kind === 'branchTable') {
        // Each button has a form of its own, so pressing it sends just the jumpto of that button.
        const buttons = page.answers.map(
            ({ text, jumpto }) =>
                `<form method="post">${fields}${hidden({ jumpto })}` +
                `<button type="submit" class="btn btn-secondary">${call.text(text)}</button></form>`,
        );

        return (
            `<div class="box contents"><h2>${call.name(page.title)}</h2><div class="contents">${call.text(page.contents)}</div></div>` +
            `<div class="branchbuttoncontainer vertical">${buttons.join('')}</div>`
        );
    }

    // Collects what was given for this page over all retakes, in the order retakesAt has them. The
    // last entry fills the essay field; without one the field is empty.
    const earlier = retakesAt(call.site, module, call.user.id).flatMap(({ given }) =>
        given.filter((entry) => entry.page === page.id),
    );

    return (
        `<form method="post">${fields}<div class="contents"><div class="no-overflow">${call.text(page.contents)}</div></div>` +
        `${drawFields(call, page, earlier.at(-1)?.text ?? '')}<input type="submit" name="submitbutton" value="Submit"></form>`
    );
}

/** @param earlier What the learner wrote last time: an essay is there again when its page is. */
function drawFields(call: Call, page: Page, earlier: string): string {
    const choice = (type: string, name: string, value: number, text: string): string =>
        `<div class="answeroption"><label><input type="${type}" name="${name}" value="${value}"> ${call.text(text)}</label></div>`;

    // The names of the fields must agree with those that judge reads. A browser sends nothing for
    // an unticked box, so a hidden "0" of the same name goes before it; when the box is ticked
    // both are sent, and the later "1" has to win.
    switch (page.kind) {
        case 'trueFalse':
        case 'multichoice':
            return page.answers
                .map(({ id, text }) =>
                    page.option && page.kind === 'multichoice'
                        ? `<input type="hidden" name="answer[${id}]" value="0">${choice('checkbox', `answer[${id}]`, 1, text)}`
                        : choice('radio', 'answerid', id, text),
                )
                .join('');
        case 'matching': {
            // The first two answers are the outcomes that judgePairs reads, not pairs to be
            // matched.
            const pairs = page.answers.slice(2);
            // Sorting takes the options out of the order of the pairs, which would give the
            // solution away. toSorted makes a new array, and a response that two pairs share is
            // listed twice.
            const options = pairs.map(({ response }) => response).toSorted();
            // The value is the text itself, because judgePairs compares texts. The browser undoes
            // the escaping before it sends them.
            const list = options.map((text) => `<option value="${escapeHtml(text)}">${escapeHtml(text)}</option>`).join('');

            // The option "Choose..." has an empty value, by which judgePairs knows that a pair was
            // left open.
            return pairs
                .map(
                    ({ id, text }) =>
                        `<div class="fitem"><label for="id_response_${id}">${call.text(text)}</label>` +
                        `<select name="response[${id}]" id="id_response_${id}"><option value="">Choose...</option>${list}</select></div>`,
                )
                .join('');
        }
        case 'essay':
            return `<label for="id_answer">${say('youranswer')}</label><textarea id="id_answer" name="answer[text]">${escapeHtml(earlier)}</textarea>${hidden({ 'answer[format]': 1 })}`;
        // Short and numerical answers share this field, and what was written earlier is not put
        // back.
        default:
            return `<label for="id_answer">${say('youranswer')}</label><input type="text" id="id_answer" name="answer" value="">`;
    }
}

/** What the site says to an answer. */
export function drawFeedback(call: Call, page: Page, verdict: Verdict, response: string, again: string): string {
    const row = (html: string, look = ''): string => `<tr><td class="cell c0 lastcol${look}">${html}</td></tr>`;
    // Verdicts on essays say false for isRight whatever was written, so essays get neither look.
    const look = page.kind === 'essay' ? ' response' : ` response ${verdict.isRight ? 'correct' : 'incorrect'}`;
    // An answer without a response still gets a second row, an empty one.
    const both = (answer: string, text?: string): string =>
        row(answer) + (text?.trim() ? row(`<em>${say('response')}</em>: <br/>${call.text(text)}`, look) : row(''));
    const responses = response.split(MULTIANSWER_DELIMITER);
    // Choices and responses are paired by index: the second text shown gets the second response.
    // An empty shown is caught first, because splitting it would give one empty text and so a row
    // for a choice nobody made.
    const rows = page.option
        ? verdict.shown
            ? verdict.shown.split(MULTIANSWER_DELIMITER).map((text, index) => both(call.text(text), responses[index]))
            : []
        : [both(call.text(verdict.shown), response)];

    // An empty again leaves out its box, since the expression then yields the empty string itself.
    return (
        (again && `<div class="box feedback">${again}</div>`) +
        `<div class="box generalbox boxaligncenter p-y-1">${call.text(page.contents)}</div>` +
        `<div class="correctanswer generalbox"><em>${say('youranswer')}</em> : <div class="studentanswer m-t-2 m-b-2">` +
        `<table class="generaltable"><tbody>${rows.join('')}</tbody></table></div></div>`
    );
}
