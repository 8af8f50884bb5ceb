import { TestBed } from '@angular/core/testing';

import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreSyncProvider } from '@providers/sync';
import { CoreTextUtils } from '@providers/utils/text';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';

import { AddonModSurveyIndexComponent } from './components/index/index';
import { AddonModSurveyProvider } from './providers/survey';
import { AddonModSurveyHelperProvider } from './providers/survey-helper';
import { AddonModSurveySyncProvider } from './providers/survey-sync';
import { AddonModSurveyModule } from './survey.module';
import { AddonModSurveyOfflineProviderForScripts } from './providers/survey-offline-for-scripts';

describe('Surveys', () => {
    const tests = useActivities(AddonModSurveyModule);

    const syncNow = () => TestBed.inject(AddonModSurveySyncProvider).syncWaiting(tests.siteId);
    const getWaiting = () => TestBed.inject(AddonModSurveyOfflineProviderForScripts).getAllData();
    const countSubmissions = () => tests.site.control.calls().filter((name) => name === 'mod_survey_submit_answers').length;

    const getGroups = (element: HTMLElement) => [...element.querySelectorAll('[role=radiogroup]')];
    const answerAll = (element: HTMLElement) =>
        getGroups(element).forEach((group) => group.querySelectorAll<HTMLElement>('input')[3].click());
    const press = (element: HTMLElement) => element.querySelector<HTMLElement>('.addon-mod-survey ion-button')!.click();
    const confirm = async () => (await TestBed.inject(TestOverlays).nextAlert()).press('OK');

    it('are sent once all questions are answered, and then only thank', async () => {
        const { element, screen } = await tests.open<AddonModSurveyIndexComponent>('A survey');
        press(element);
        await vi.waitUntil(() => element.querySelectorAll('.addon-mod-survey-missing').length === 7);
        await vi.waitFor(() => expect(element.textContent).toContain('Questions still to answer: 7'));
        answerAll(element);
        const text = element.querySelector('textarea')!;
        text.value = 'More fog, please.';
        text.dispatchEvent(new Event('input'));
        // What was answered but not sent outlasts whatever loads the screen anew.
        await screen.doRefresh();
        press(element);
        await confirm();
        await vi.waitUntil(() => element.textContent.includes('You have answered this survey'));
        expect([countSubmissions(), getGroups(element).length]).toEqual([1, 0]);
        expect(await screen['unsaved'].canLeave()).toBe(true);
    });

    it('keep their answers when the app is stopped, until they are sent', async () => {
        const first = await tests.open<AddonModSurveyIndexComponent>('A survey');
        answerAll(first.element);
        const text = first.element.querySelector('textarea')!;
        text.value = 'More fog, please.';
        text.dispatchEvent(new Event('input', { bubbles: true }));
        const getDraft = () =>
            TestBed.inject(CoreEditorOfflineProvider)
                .getDraft('module', first.module.id, 'answers')
                .catch(() => undefined);
        await vi.waitUntil(async () => (await getDraft())?.drafttext.includes('More fog'));
        await tests.restart();

        const second = await tests.open<AddonModSurveyIndexComponent>('A survey');
        await vi.waitUntil(() => second.element.querySelector('textarea')!.value === 'More fog, please.');
        await vi.waitFor(() => expect(second.element.querySelectorAll('input:checked')).toHaveLength(7));
        press(second.element);
        await confirm();
        await vi.waitUntil(() => second.element.textContent.includes('You have answered this survey'));
        expect([countSubmissions(), await getDraft()]).toEqual([1, undefined]);
    });

    it('answered without a network are sent later, and once even if the site’s reply gets lost', async () => {
        const { element, screen } = await tests.open<AddonModSurveyIndexComponent>('A survey');
        answerAll(element);
        setOnline(false);
        press(element);
        await confirm();
        await vi.waitUntil(() => element.textContent.includes('You have answered this survey'));
        expect([screen.hasOffline(), (await getWaiting()).length]).toEqual([true, 1]);

        setOnline(true);
        tests.site.control.fail('truncated', 'mod_survey_submit_answers');
        await syncNow().catch(() => undefined);
        expect(countSubmissions()).toBe(1);
        tests.site.control.behave();
        tests.site.control.forgetRequests();
        await syncNow();
        await vi.waitUntil(() => !screen.hasOffline());
        expect([countSubmissions(), await getWaiting()]).toEqual([0, []]);
        expect(element.querySelector('core-refused-work')!.textContent).toBe('');
    });

    it.each([
        ['More <fog>, please.', 'as it is'],
        ['12', 'though the line breaks off'],
    ])('answered elsewhere meanwhile are told as refused: %s, %s', async (written, how) => {
        const { element } = await tests.open<AddonModSurveyIndexComponent>('What do you expect of the trips?');
        answerAll(element);
        const text = element.querySelector('textarea')!;
        text.value = written;
        text.dispatchEvent(new Event('input'));
        setOnline(false);
        press(element);
        await confirm();
        await vi.waitUntil(async () => (await getWaiting()).length);
        const [{ surveyid, answers }] = await getWaiting();
        await tests.site.control.act('student', 'mod_survey_submit_answers', { surveyid, answers });

        setOnline(true);
        if (how !== 'as it is') {
            tests.site.control.fail('cut', 'mod_survey_submit_answers', 1);
            await syncNow().catch(() => undefined);
        }
        await syncNow();
        await vi.waitUntil(() => element.textContent.includes('You have answered this survey already.'));
        // What was written is not lost with it. The numbers of the options that were chosen are no use to anybody.
        await vi.waitUntil(() => element.querySelector('core-refused-work')!.textContent.includes(written));
        const place = { activityId: surveyid };
        const [{ text: kept }] = await TestBed.inject(CoreSyncProvider).getRefusedWork(
            AddonModSurveyProvider.COMPONENT,
            place,
            tests.siteId,
        );
        expect(CoreTextUtils.instance.cleanTags(kept)).toBe(written);
        expect(await getWaiting()).toEqual([]);
    });

    it.each([
        [1, 'q5 q6', [undefined, 1, 2]],
        [2, 'qP5 qP6', [undefined, 1, 2]],
        [3, 'qP5 q5 qP6 q6', [undefined, 1, 2, 3, 4]],
    ])('name the answers to questions below one of type %i', (type, names, numbers) => {
        const common = { text: '', options: 'a,b', multi: '' };
        const entries = TestBed.inject(AddonModSurveyHelperProvider).formatQuestions([
            { ...common, id: 4, type, parent: 0, multi: '5,6' },
            { ...common, id: 5, type, parent: 4 },
            { ...common, id: 6, type, parent: 4 },
        ]);
        expect(entries.flatMap(({ name }) => name ?? []).join(' ')).toBe(names);
        expect(entries.map(({ num }) => num)).toEqual(numbers);
    });
});
