import { TestBed } from '@angular/core/testing';

import { CoreTextUtilsProvider } from '@providers/utils/text';
import { provideTesting } from '@testing/providers';

import { LESSON_OTHER_ANSWERS, LessonJump, LessonPageKind } from '../constants';
import type { AddonModLessonAnswerRecord, AddonModLessonPageRecord } from '../providers/records';
import { checkAnswer, getPatterns } from './check-answer';

/** Right answers lead on, wrong ones stay. */
const right = (id: number, answer: string): AddonModLessonAnswerRecord => ({ id, answer, jumpto: LessonJump.nextPage, score: 1 });
const wrong = (id: number, answer: string): AddonModLessonAnswerRecord => ({ id, answer, jumpto: LessonJump.thisPage, score: 0 });

describe('An answer in a lesson', () => {
    beforeEach(() => {
        vi.spyOn(console, 'debug').mockReturnValue();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        TestBed.inject(CoreTextUtilsProvider);
    });

    const check = (
        kind: keyof typeof LessonPageKind,
        answers: AddonModLessonAnswerRecord[],
        form: string | Record<string, string>,
        { custom = false, option = false } = {},
    ) => {
        const page: AddonModLessonPageRecord = { id: 5, type: 0, qtype: LessonPageKind[kind], qoption: option, nextpageid: 6 };
        const lesson = { id: 1, coursemodule: 1, name: '', custom };
        const data = { page, answers, messages: [] };

        return checkAnswer({ lesson, data, order: [page] }, typeof form === 'string' ? { answer: form } : form);
    };

    it.each([
        ['*cat*', 'black cat*', true],
        ['*cat*', 'black cat', false],
        ['*cat*', 'BLACK CAT*', true],
        ['abc/i', 'abc', false],
        ['abc/i', 'ABC/I', true],
        ['a.c', 'abc', false],
    ])('has one star that stands for anything: %s, %s', (expected, typed, isRight) => {
        expect(check('shortAnswer', [right(1, expected)], typed).correctanswer).toBe(isRight);
    });

    it.each([
        ['colou?r/i', 'COLOR', 1],
        ['colou?r', 'COLOR', 0],
        ['--yes', 'no', 2],
        ['--yes', 'yes', 0],
        ['--yes', 'Yes', 2],
        ['++colou?r/i', 'Color or COLOUR', 2],
        ['++x*', 'abc', 0],
    ])('is compared with what teachers write as a pattern: %s, %s', (expected, typed, id) => {
        const answer = /^(--|\+\+)/.test(expected) ? wrong(2, expected) : right(1, expected);
        expect(check('shortAnswer', [answer], typed, { option: true }).answerid).toBe(id);
    });

    it('tells all patterns beforehand, since one may come to no end', () => {
        const page = { id: 5, type: 0, qtype: LessonPageKind.shortAnswer, qoption: true } as AddonModLessonPageRecord;
        const answers = [right(1, 'colou?r/i'), wrong(2, '--yes'), wrong(3, '++x*'), right(4, '(')];
        const find = (qoption: boolean) => getPatterns({ page: { ...page, qoption }, answers, messages: [] }).map(String);
        expect(find(true)).toEqual(expect.arrayContaining(['/^colou?r$/i', '/^yes$/', '/x*/g']));
        expect(find(false)).toEqual([]);
    });

    it('shows what is wrong in it, and never becomes markup', () => {
        const { studentanswer, userresponse } = check('shortAnswer', [wrong(2, '++b+')], 'a<b>&bb', { option: true });
        const marked = (text: string) => `<span class="incorrect matches">${text}</span>`;
        expect(studentanswer).toBe(`a&lt;${marked('b')}&gt;&amp;${marked('bb')}`);
        expect(userresponse).toBe('a<b>&bb');
        const typed = '<img src=x onerror=alert(1)>';
        expect(check('shortAnswer', [right(1, 'x')], typed).studentanswer).toBe('&lt;img src=x onerror=alert(1)&gt;');
    });

    it.each([
        ['1:5', '5', 1],
        ['1:5', ' 3.5 cm', 1],
        ['1:5', '5.1', 0],
        ['5:1', '3', 0],
        ['about 3', '3', 0],
        ['3', '3e0', 1],
    ])('is a number in a range: %s, %s', (expected, typed, id) => {
        expect(check('numerical', [right(1, expected)], typed).answerid).toBe(id);
    });

    it('may be one that stands for all others, which is right only by its points', () => {
        const answers = [right(1, '7'), right(2, LESSON_OTHER_ANSWERS)];
        expect(check('numerical', answers, '8')).toMatchObject({
            answerid: 2,
            correctanswer: false,
            jumpto: LessonJump.nextPage,
        });
        expect(check('numerical', answers, '8', { custom: true }).correctanswer).toBe(true);
    });

    it.each([
        ['all right ones', [1, 3], true, 1],
        ['some of them', [3], false, 0],
        ['a wrong one too', [1, 2, 3], false, 2],
        ['nothing', [], false, 0],
    ])('may be several choices: %s', (_name, chosen, correctanswer, answerid) => {
        const form = Object.fromEntries(chosen.map((id) => [`answer[${id}]`, '1']));
        const answers = [right(3, 'c'), wrong(2, 'b'), right(1, 'a')];
        expect(check('multichoice', answers, form, { option: true })).toMatchObject({ correctanswer, answerid, noanswer: false });
    });

    it('is missing where nothing was given', () => {
        const pairs = [
            right(1, 'Yes'),
            wrong(2, 'No'),
            { ...right(3, 'a'), response: 'x &amp; y' },
            { ...right(4, 'b'), response: 'z' },
        ];
        expect(check('matching', pairs, { 'response[3]': 'x & y' }).noanswer).toBe(true);
        expect(check('matching', pairs, { 'response[3]': 'x & y', 'response[4]': 'z ' }).answerid).toBe(1);
        expect(check('matching', pairs, { 'response[3]': 'z', 'response[4]': 'z' }).answerid).toBe(2);
        expect(check('essay', [right(1, '')], { 'answer[text]': '<p> &nbsp;\n</p>' }).noanswer).toBe(true);
        expect(check('shortAnswer', [right(1, 'a')], ' ').noanswer).toBe(true);
        expect(check('numerical', [right(1, '1')], 'one').noanswer).toBe(true);
        expect(check('trueFalse', [right(1, 'a')], {}).noanswer).toBe(true);
    });

    it('is left to the site where only that can read the pattern which decides', () => {
        const answers = [right(1, 'red'), right(2, '(?i)blue(?-i)'), right(3, LESSON_OTHER_ANSWERS)];
        expect(check('shortAnswer', answers, 'red', { option: true })).toMatchObject({ answerid: 1, correctanswer: true });
        expect(check('shortAnswer', answers, ' <Blue> ', { option: true })).toMatchObject({
            answerid: 0,
            isLeftToSite: true,
            jumpto: LessonJump.nextPage,
            noanswer: false,
            studentanswer: '&lt;Blue&gt;',
            userresponse: '<Blue>',
        });
    });
});
