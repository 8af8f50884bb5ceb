import { TestBed } from '@angular/core/testing';

import { CoreModals } from '@navigation/modals';
import { readCalculated, readChoices, readMatch } from '@core/question/classes/layouts';
import { extractScripts, fillIn, getAnswersFromForm } from '@core/question/classes/question-html';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import { CoreQuestionBehaviourDelegate } from '@core/question/providers/behaviour-delegate';
import { CoreQuestionProvider } from '@core/question/providers/question';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionAnswers, CoreQuestionRecord } from '@core/question/providers/records';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { convertToElement } from '@providers/utils/dom-html';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { logIn, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { AddonQbehaviourModule } from '../qbehaviour/qbehaviour.module';
import { AddonQtypePlacesBoard } from './classes/board';
import { AddonQtypeHomesComponent } from './components/drag/homes';
import { AddonQtypeCalculatedHandler } from './handlers/calculated';
import { AddonQtypeModule } from './qtype.module';
import { CoreQuestionHelperProviderForScripts } from '@core/question/providers/question-helper-for-scripts';

const owner = { component: 'mod_quiz', componentId: 9 };
const attempt = { component: 'mod_quiz', componentId: 9, attemptId: 1, userId: 2 };

const question = (type: string, html = '', others: Partial<CoreQuestionRecord> = {}): CoreQuestionRecord => ({
    slot: 3,
    number: 1,
    type,
    html,
    ...others,
});

const choices = `<div class="formulation"><input type="hidden" name="q7:3_:sequencecheck" value="2">
    <div class="qtext">Which?</div><div class="prompt">Pick one</div>
    <div class="answer"><div class="r0 correct"><input type="radio" name="q7:3_answer" value="0" id="a0" checked>
        <label for="a0">Crab</label><div class="specificfeedback">Yes!</div></div>
    <div><input type="radio" name="q7:3_answer" value="1" id="a1"><label for="a1">Gull</label></div>
    <input type="radio" name="q7:3_answer" value="-1" id="clear"><label for="clear">Clear</label></div></div>
    <div class="im-controls"><input type="submit" name="q7:3_-submit" value="Check"></div>`;

describe('Questions', () => {
    let site: Awaited<ReturnType<typeof startDemoSite>>;
    let types: CoreQuestionDelegate;
    let behaviours: CoreQuestionBehaviourDelegate;
    let store: CoreQuestionProvider;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());

    beforeEach(async () => {
        TestBed.configureTestingModule({ imports: [AddonQtypeModule, AddonQbehaviourModule], providers: provideTesting() });
        types = TestBed.inject(CoreQuestionDelegate);
        behaviours = TestBed.inject(CoreQuestionBehaviourDelegate);
        store = TestBed.inject(CoreQuestionProvider);
        await logIn(site.url);
        await Promise.all([types.updateHandlers(), behaviours.updateHandlers()]);
    });

    it.each<[string, CoreQuestionAnswers, number, number]>([
        ['multichoice', { answer: '0' }, 1, 1],
        ['multichoice', { answer: '' }, 0, 0],
        ['multichoice', { choice0: false, choice1: true }, 1, 1],
        ['multichoice', { choice0: '0', choice1: 'false' }, 0, 0],
        ['multichoice', { answer: '-1' }, 0, 0],
        ['truefalse', { answer: '0' }, 1, 1],
        ['match', { sub0: '1', sub1: '0' }, 0, 1],
        ['match', {}, 1, 0],
        ['gapselect', { p1: '0' }, 0, 1],
        ['shortanswer', { answer: ' ' }, 1, 1],
        ['numerical', { answer: '12.5' }, -1, 1],
        ['numerical', { answer: 'm/s' }, 0, 1],
        ['strange', { answer: 'x' }, -1, -1],
    ])('of the type %s with %j are complete: %i, and can be marked: %i', (type, answers, complete, gradable) => {
        const asked = question(type);

        expect(types.isCompleteResponse(asked, answers, owner)).toBe(complete);
        expect(types.isGradableResponse(asked, answers, owner)).toBe(gradable);
    });

    it.each([
        ['2,456,789', undefined, 2456789, ''],
        ['1,5', undefined, 1.5, ''],
        ['1.234,5', undefined, 1.2345, ''],
        ['3 x10^5 m', undefined, 300000, 'm'],
        ['3×10**-2', undefined, 0.03, ''],
        ['5E3', undefined, 5000, ''],
        ['.5', undefined, 0.5, ''],
        ['+', undefined, null, null],
        ['$12.5', { unitsleft: '1' }, 12.5, '$'],
        ['$12.5', { unitsleft: '0' }, null, null],
    ])('read "%s" with %j as the number %d and the unit "%s"', (typed, settings, answer, unit) => {
        const handler = TestBed.inject(AddonQtypeCalculatedHandler);

        expect(handler.parseAnswer(question('calculated', '', { settings }), typed)).toEqual({ answer, unit });
    });

    it('let no keyboard change what is typed into their text, unless the site wants it', async () => {
        const fixture = TestBed.createComponent(CoreQuestionTextComponent);
        fixture.componentRef.setInput('text', '<p>A <input name="a"> <input type="text" name="b" spellcheck="true"></p>');
        fixture.componentRef.setInput('context', {});
        fixture.autoDetectChanges();
        const fields = () => [...(fixture.nativeElement as HTMLElement).querySelectorAll('input')];
        await vi.waitUntil(() => fields()[1]?.hasAttribute('autocorrect'));
        const read = (field: Element) => ['autocapitalize', 'autocorrect', 'spellcheck'].map((name) => field.getAttribute(name));
        expect(fields().map(read)).toEqual([
            ['none', 'off', 'false'],
            ['none', 'off', 'true'],
        ]);
    });

    it('tell of things that are put somewhere as of all other answers', async () => {
        const moon = { group: 1, choice: 1, label: 'Moon', count: 1 };
        const board = new AddonQtypePlacesBoard([moon], [{ name: 'p1', value: '0', group: 1 }]);
        const fixture = TestBed.createComponent(AddonQtypeHomesComponent);
        fixture.componentRef.setInput('board', board);
        fixture.componentRef.setInput('context', {});
        const element = fixture.nativeElement as HTMLElement;
        const told: string[] = [];
        element.addEventListener('change', () => told.push(element.querySelector('input')!.value));
        fixture.autoDetectChanges();
        await fixture.whenStable();
        board.hold(moon);
        await fixture.whenStable();
        expect(told).toEqual([]);
        board.tapPlace(0);
        await fixture.whenStable();
        expect(told).toEqual(['1']);
    });

    it('move offline from one state to the next, and stay where nothing has changed', async () => {
        const asked = question('match', '', { state: 'todo' });
        const answer = async (answers: CoreQuestionAnswers) => {
            asked.answers = answers;
            const { name } = await behaviours.determineNewState('interactive', 1, asked, owner);
            const deferred = await behaviours.determineNewState('deferredfeedback', 1, asked, owner);

            return [name, deferred.name];
        };
        expect(await answer({ sub0: '1', sub1: '0' })).toEqual(['invalid', 'invalid']);
        expect(await answer({ sub0: '1', sub1: '2', ':sequencecheck': '1' })).toEqual(['complete', 'complete']);

        await store.saveAnswers(attempt, { 'q7:3_sub0': '1', 'q7:3_sub1': '2', 'q7:3_:sequencecheck': '1' });
        await store.saveQuestion(attempt, asked, 'complete');
        expect((await answer({ sub0: '1', sub1: '2', ':sequencecheck': '2' }))[1]).toBe('complete');
        expect((await answer({ sub0: '', sub1: '' }))[1]).toBe('todo');
        expect(await store.getQuestionAnswers('mod_quiz', 1, 3, true)).toHaveLength(2);

        await store.saveQuestion(attempt, asked, 'gradedright');
        expect((await answer({ sub0: '', sub1: '' }))[1]).toBe('gradedright');
    });

    it('stay as the site left them until they are answered anew', async () => {
        const asked = question('multichoice', choices, { state: 'todo' });
        const answer = async (value: string) => {
            asked.answers = { answer: value, ':sequencecheck': '2' };

            return (await behaviours.determineNewState('interactive', 1, asked, owner)).name;
        };
        expect([await answer('0'), await answer('1')]).toEqual(['todo', 'complete']);
        asked.html = choices.replace(' checked', '');
        asked.state = 'complete';
        expect(await answer('-1')).toBe('complete');
        asked.html = choices;
        expect(await answer('-1')).toBe('todo');
    });

    it('show behind each mark what is said of that answer', () => {
        const helper = TestBed.inject(CoreQuestionHelperProvider);
        const part = (mark: string, feedback?: string, look = 'accesshide') =>
            `<img class="icon" src="grade_${mark}" title="${mark}">` +
            (feedback === undefined ? '' : `<span class="feedbackspan ${look}">${feedback}</span>`);
        const nearly = part('partiallycorrect', 'Nearly', 'visually-hidden');
        const ofFont = '<i class="icon fa fa-xmark text-danger" title="Incorrect"></i>';
        const page = convertToElement(`<p>${part('correct', 'Yes')}${nearly}${part('incorrect', '')}${ofFont}</p>`);
        TestBed.inject(CoreQuestionHelperProviderForScripts).treatCorrectnessIcons(page);
        // The way that all HTML of a site takes into the page.
        const shown = document.createElement('div');
        shown.append(CoreHtmlCleaner.cleanToFragment(page.innerHTML));
        helper.treatCorrectnessIconsClicks(shown, {});

        const viewText = vi.spyOn(TestBed.inject(CoreModals), 'viewText').mockResolvedValue();
        const icons = [...shown.querySelectorAll('i')];
        icons.forEach((icon) => icon.click());
        expect(icons.every(({ classList }) => classList.contains('questioncorrectnessicon'))).toBe(true);
        expect(icons.map(({ classList }) => /text-(\w+)/.exec(classList.value)![1])).toEqual([
            'success',
            'warning',
            'danger',
            'danger',
        ]);
        expect(viewText.mock.calls.map(([, text]) => text)).toEqual(['Yes', 'Nearly']);
    });

    it('have their files downloaded once, by what the type knows of them', async () => {
        const queue = vi.spyOn(TestBed.inject(CoreFilepoolLists), 'downloadOrPrefetchFiles').mockResolvedValue();
        const fileurl = `${site.url}/webservice/pluginfile.php/1/question/shore.png`;
        vi.spyOn(types, 'getAdditionalDownloadableFiles').mockReturnValue([{ fileurl, timemodified: 7 }]);
        const flag = `${site.url}/theme/image.php/i/flagged`;
        const asked = question('essay', `<img src="${fileurl}"><img src="${fileurl}"><img src="${flag}">`);
        await TestBed.inject(CoreQuestionHelperProvider).prefetchQuestionFiles(asked);
        expect(queue.mock.calls.flatMap(([{ files }]) => files.map((file) => [file.fileurl, file.timemodified]))).toEqual([
            [fileurl, 7],
        ]);
    });

    it('are certain only once somebody said so', async () => {
        const asked = question('shortanswer', '', { state: 'todo', answers: { answer: 'Crab', '-certainty': '' } });
        const judge = () => behaviours.determineNewState('deferredcbm', 1, asked, owner).then(({ name }) => name);
        expect(await judge()).toBe('invalid');
        asked.answers!['-certainty'] = '3';
        expect(await judge()).toBe('complete');
    });

    it('are taken apart: choices with what was right, buttons, and what was answered offline', () => {
        const helper = TestBed.inject(CoreQuestionHelperProvider);
        const asked = question('multichoice', choices);
        helper.extractQbehaviourButtons(asked);
        expect(asked.behaviourButtons).toEqual([
            { id: '', name: 'q7:3_-submit', value: 'Check', text: 'Check', disabled: false },
        ]);

        const again =
            '<button type="submit" name="q7:3_-tryagain" value="1">Try again<span class="sr-only">Question 3</span></button>';
        const tried = question('multichoice', `<div class="outcome">${again}</div>`);
        helper.extractQbehaviourRedoButton(tried);
        expect(tried.behaviourButtons).toMatchObject([{ name: 'q7:3_-tryagain', value: '1', text: 'Try again' }]);

        const layout = readChoices(asked);
        expect(layout).toMatchObject({ multi: false, singleChoiceModel: '0', prompt: 'Pick one', optionsName: 'q7:3_answer' });
        expect(layout.options.map(({ text, isCorrect, feedback }) => [text, isCorrect, feedback])).toEqual([
            ['Crab', 1, 'Yes!'],
            ['Gull', undefined, undefined],
        ]);
        expect(layout.clear).toEqual({ name: 'q7:3_answer', value: '-1', text: 'Clear' });

        const filled = fillIn(asked.html, { answer: '1' });
        expect(readChoices({ ...asked, html: filled }).singleChoiceModel).toBe('1');
        expect(getAnswersFromForm(convertToElement(filled))).toEqual({ 'q7:3_:sequencecheck': '2', 'q7:3_answer': '1' });
        expect(helper.getQuestionSequenceCheckFromHtml(filled)).toEqual({ name: 'q7:3_:sequencecheck', value: '2' });
    });

    it('that ask to match tables have a row for each table', () => {
        const row = (name: string) =>
            `<tr><td><table class="answer"><tr><td>1</td></tr><tr><td>${name}</td></tr></table></td>
            <td class="control"><select name="q7:3_${name}"><option value="0">Choose</option></select></td></tr>`;
        const html = `<div class="qtext">?</div><table class="answer"><tbody>${row('sub0')}${row('sub1')}</tbody></table>`;

        expect(readMatch(question('match', html)).rows.map(({ name }) => name)).toEqual(['q7:3_sub0', 'q7:3_sub1']);
    });

    it('show units that stand in the text once, and marks also where the field itself bears them', () => {
        const inText = `<div class="qtext">How far? <input type="text" name="q7:3_answer" class="partiallycorrect">
            <select name="q7:3_unit"><option value="m">m</option></select></div>`;
        const layout = readCalculated(question('calculated', inText));
        expect(layout).toMatchObject({ input: { isInline: true, correctIconColor: 'warning' } });
        expect([layout.select, layout.text.match(/<select/g)]).toEqual([undefined, ['<select']]);

        const around = `<div class="qtext">?</div><span class="correct"><input type="text" name="q7:3_answer"></span>`;
        expect(readCalculated(question('calculated', around)).input.correctClass).toBe('core-question-correct');
        const match = `<div class="qtext">?</div><table class="answer"><tr><td>1</td>
            <td><select class="incorrect" name="q7:3_sub0"><option value="0">Choose</option></select></td></tr></table>`;
        expect(readMatch(question('match', match)).rows[0].isCorrect).toBe(0);
    });

    it('have one circle for each unit, also where the site puts it into the words for it', () => {
        const unit = (name: string) =>
            `<label for="u${name}"><input type="radio" name="q7:3_unit" id="u${name}" value="${name}">${name}</label>`;
        const html = `<div class="qtext">?</div><input type="text" name="q7:3_answer">${unit('m')}${unit('km')}`;

        expect(readCalculated(question('numerical', html)).options!.map(({ text }) => text)).toEqual(['m', 'km']);
    });

    it('that lack what they need are not shown', () => {
        expect(() => readChoices(question('multichoice', '<div class="qtext"></div>'))).toThrow('nothing to choose');
        expect(() => readMatch(question('match', '<table class="answer"></table>'))).toThrow('.qtext');
        const units = `<div class="qtext">?</div><select name="q7:3_unit"><option value="m">m</option></select>
            <input type="text" name="q7:3_answer">`;
        expect(readCalculated(question('calculated', units))).toMatchObject({ selectFirst: true, select: { selected: 'm' } });
        expect(readCalculated(question('calculated', units, { settings: { unitsleft: '0' } })).selectFirst).toBe(false);
    });

    it('never run the scripts that come with them, and learn how these would start them', () => {
        const asked = question(
            'ddmarker',
            `<p>A</p><script>M.qtype_ddmarker.init_question({"topnode": "q3", "drops": [1]});</script>
             <script>require(["qtype_ddmarker/question"], function(amd) { amd.init("q3", "img", false); });</script><p>B</p>`,
        );
        extractScripts(asked, 7);

        expect(asked.html).not.toContain('script');
        expect([asked.initObjects, asked.amdArgs]).toEqual([{ topnode: 'q3', drops: [1] }, ['q3', 'img', false]]);

        // Whatever a place is called.
        const places = [{ text: 'say("Hi");' }, { text: 'end();' }];
        const code = question(
            'ddmarker',
            `<script>require(['qtype_ddmarker/question'], function(amd) {amd.init('q3', ${JSON.stringify(places)}); done('a');});</script>`,
        );
        extractScripts(code, 7);
        expect(code.amdArgs).toEqual(['q3', places]);
    });
});
