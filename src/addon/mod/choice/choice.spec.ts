import { TestBed } from '@angular/core/testing';

import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreEventsProvider } from '@providers/events';
import { CoreSyncProvider } from '@providers/sync';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';

import { enterResponse, enterVote } from './classes/own-vote';
import { AddonModChoiceModule } from './choice.module';
import { AddonModChoiceIndexComponent } from './components/index/index';
import { AddonModChoiceOption, AddonModChoiceProvider, AddonModChoiceResult } from './providers/choice';
import { AddonModChoiceSyncProvider } from './providers/choice-sync';
import { AddonModChoiceOfflineProviderForScripts } from './providers/choice-offline-for-scripts';
import { AddonModChoiceProviderForScripts } from './providers/choice-for-scripts';

const BEACH = 'Which beach shall we clean?';
/** Takes one answer, for good. */
const MEETING = 'When shall we meet?';
/** Takes several answers. */
const SHOES = 'A choice';

describe('Choices', () => {
    const tests = useActivities(AddonModChoiceModule);
    const open = (name: string) => tests.open<AddonModChoiceIndexComponent>(name);

    const syncNow = () => TestBed.inject(AddonModChoiceSyncProvider).syncWaiting(tests.siteId);
    const getWaiting = () => TestBed.inject(AddonModChoiceOfflineProviderForScripts).getResponses();

    /** What the site has of the student, by text. */
    const getAnswer = async (name: string) => {
        const { instance } = await tests.getModule(name);
        const { options } = (await tests.site.control.act('student', 'mod_choice_get_choice_options', {
            choiceid: instance,
        })) as { options: AddonModChoiceOption[] };

        return options.filter(({ checked }) => checked).map(({ text }) => text);
    };
    const getWrites = () => tests.site.control.calls().filter((name) => /^mod_choice_(submit|delete)/.test(name));

    const pick = (element: HTMLElement, text: string) =>
        [...element.querySelectorAll('label')].find((label) => label.textContent.includes(text))!.click();
    const getPicked = (element: HTMLElement) =>
        [...element.querySelectorAll('label')]
            .filter((label) => label.querySelector('input')!.checked)
            .map((label) => label.textContent.trim());
    const press = (element: HTMLElement, text: string) =>
        [...element.querySelectorAll('ion-button')].find((button) => button.textContent.includes(text))!.click();

    it('are answered without a network, changed, and sent once', async () => {
        const { element, screen } = await open(BEACH);
        expect(element.textContent).not.toContain('Remove my choice');
        setOnline(false);
        pick(element, 'South');
        press(element, 'Save');
        await vi.waitUntil(() => !screen.isSending());
        expect(screen.hasOffline()).toBe(true);
        pick(element, 'Harbour');
        press(element, 'Save');
        await vi.waitUntil(() => !screen.isSending());
        expect(await getWaiting()).toHaveLength(1);

        setOnline(true);
        await syncNow();
        expect([await getAnswer(BEACH), getWrites()]).toEqual([['Harbour beach'], ['mod_choice_submit_choice_response']]);
        await vi.waitUntil(() => !screen.hasOffline());
        await vi.waitUntil(() => element.querySelector('core-chart'));
        expect(getPicked(element)).toEqual(['Harbour beach']);
    });

    it.each([3600, -3600])(
        'open and close by the clock of the site, also without it, %i seconds from that of the device',
        async (lead) => {
            tests.site.control.setClock(lead);
            const now = Math.floor(Date.now() / 1000) + lead;
            const settings = { timeopen: now - 600, timeclose: now + 600 };
            tests.site.control.changeModule(tests.site.control.findModule(BEACH), { settings });
            expect((await open(BEACH)).element.textContent).toContain('Save');
            await tests.restart();
            setOnline(false);
            const { element } = await open(BEACH);
            await vi.waitFor(() => expect(element.textContent).toContain('Save'));
        },
    );

    it('show that they are open to who waited for it', async () => {
        const opens = Math.floor(Date.now() / 1000) + 3600;
        tests.site.control.changeModule(tests.site.control.findModule(BEACH), { settings: { timeopen: opens } });
        const { element } = await open(BEACH);
        expect(element.textContent).not.toContain('Save');
        const clock = vi.spyOn(Date, 'now').mockReturnValue(opens * 1000);
        document.dispatchEvent(new Event('visibilitychange'));
        await vi.waitUntil(() => element.textContent.includes('Save'));
        clock.mockRestore();
    });

    it.each(['Harbour', undefined])('leave what was chosen elsewhere meanwhile, whatever was done offline: %s', async (text) => {
        const { instance } = await tests.getModule(BEACH);
        const choiceid = Number(instance);
        const chooseElsewhere = (place: number) =>
            tests.site.control.act('student', 'mod_choice_submit_choice_response', {
                choiceid,
                responses: [choiceid * 100 + place],
            });
        await chooseElsewhere(1);
        const { element, screen } = await open(BEACH);
        setOnline(false);
        if (text) {
            pick(element, text);
            press(element, 'Save');
        } else {
            press(element, 'Remove');
            await (await TestBed.inject(TestOverlays).nextAlert()).press('Delete');
        }
        await vi.waitUntil(() => screen.hasOffline() && !screen.isSending());
        await chooseElsewhere(3);
        setOnline(true);
        await syncNow();
        expect([await getAnswer(BEACH), await getWaiting()]).toEqual([['The cove behind the lighthouse'], []]);
        await vi.waitUntil(() => element.textContent.includes('It was changed on the site meanwhile.'));
        await vi.waitFor(() => expect(getPicked(element)).toEqual(['The cove behind the lighthouse']));

        // Now they have seen it.
        pick(element, 'South');
        press(element, 'Save');
        await vi.waitFor(async () => expect(await getAnswer(BEACH)).toEqual(['South beach']));
    });

    it('are taken back without a network, also before the answer was ever sent', async () => {
        const { element, screen } = await open(BEACH);
        const takeBack = async () => {
            press(element, 'Remove');
            await (await TestBed.inject(TestOverlays).nextAlert()).press('Delete');
        };
        pick(element, 'South');
        press(element, 'Save');
        await vi.waitUntil(() => element.textContent.includes('Remove my choice'));
        setOnline(false);
        await takeBack();
        await vi.waitUntil(() => screen.hasOffline());
        await vi.waitUntil(() => !getPicked(element).length);
        setOnline(true);
        await syncNow();
        expect([await getAnswer(BEACH), await getWaiting()]).toEqual([[], []]);

        setOnline(false);
        pick(element, 'Harbour');
        press(element, 'Save');
        await vi.waitUntil(() => element.textContent.includes('Remove my choice'));
        await takeBack();
        await vi.waitUntil(async () => (await getWaiting())[0]?.deleting);
        setOnline(true);
        await syncNow();
        expect(await getWaiting()).toEqual([]);
        expect(element.querySelector('core-refused-work')!.textContent).toBe('');
    });

    it('tell when an answer came too late', async () => {
        const { element, screen } = await open(BEACH);
        setOnline(false);
        pick(element, 'South');
        press(element, 'Save');
        await vi.waitUntil(() => screen.hasOffline());
        tests.site.control.changeModule(screen.module()!.id, { settings: { timeclose: 1 } });
        setOnline(true);
        await syncNow();
        await vi.waitUntil(() => element.textContent.includes('is closed and takes no more answers'));
        await vi.waitUntil(() => !screen.hasOffline());
        expect([await getWaiting(), await getAnswer(BEACH)]).toEqual([[], []]);
    });

    it('tell how many places others have left, each time they are opened and after a refusal', async () => {
        const setPlaces = (places: number) =>
            tests.site.control.changeModule(tests.site.control.findModule(MEETING), { settings: { places } });
        const before = await open(MEETING);
        expect(before.element.textContent).toContain('Places left: 2');
        before.fixture.destroy();
        setPlaces(11);
        const { element } = await open(MEETING);
        await vi.waitFor(() => expect(element.textContent).toContain('Places left: 1'));

        pick(element, 'Saturday');
        setPlaces(10);
        press(element, 'Save');
        const overlays = TestBed.inject(TestOverlays);
        await (await overlays.nextAlert()).press('OK');
        await overlays.nextAlert();
        await vi.waitFor(() => expect(element.textContent).toContain('Full'));
        expect(getPicked(element)).toEqual([]);
    });

    it('show the answer that people have when another one is full by the time they want it', async () => {
        const set = (places: number) =>
            tests.site.control.changeModule(tests.site.control.findModule(MEETING), { settings: { places, allowupdate: true } });
        set(11);
        const { element } = await open(MEETING);
        pick(element, 'Sunday');
        press(element, 'Save');
        await vi.waitUntil(() => element.textContent.includes('Remove my choice'));
        pick(element, 'Saturday');
        set(10);
        press(element, 'Save');
        await TestBed.inject(TestOverlays).nextAlert();
        await vi.waitFor(() => expect(element.textContent).toContain('Full'));
        expect(getPicked(element)).toEqual([expect.stringContaining('Sunday')]);
    });

    it('recognise an answer that arrived although the site’s reply was lost', async () => {
        const { element, screen } = await open(MEETING);
        pick(element, 'Saturday');
        tests.site.control.fail('truncated', 'mod_choice_submit_choice_response');
        press(element, 'Save');
        await (await TestBed.inject(TestOverlays).nextAlert()).press('OK');
        await vi.waitUntil(() => screen.hasOffline());
        tests.site.control.behave();

        await syncNow();
        expect([await getAnswer(MEETING), await getWaiting()]).toEqual([['Saturday at nine'], []]);
        await vi.waitUntil(() => !screen.hasOffline());
        expect(element.querySelector('core-refused-work')!.textContent).toBe('');
    });

    it('do not take a closed choice that lists nothing for one without an answer', async () => {
        const { element, screen } = await open(BEACH);
        pick(element, 'South');
        press(element, 'Save');
        await vi.waitUntil(() => element.textContent.includes('Remove my choice'));
        setOnline(false);
        press(element, 'Remove');
        await (await TestBed.inject(TestOverlays).nextAlert()).press('Delete');
        await vi.waitUntil(async () => (await getWaiting())[0]?.deleting);
        const settings = { timeclose: 1, hidesWhenClosed: true };
        tests.site.control.changeModule(screen.module()!.id, { settings });
        setOnline(true);
        await syncNow();
        const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModChoiceProvider.COMPONENT, {
            activityId: Number(screen.module()!.instance),
        });
        expect(refused).toEqual([
            expect.objectContaining({ warning: expect.stringContaining('is closed and takes no more answers') }),
        ]);
        await vi.waitUntil(() => element.textContent.includes('is closed and takes no more answers'));
    });

    it('show the last vote also when a refresh that was begun before it ends after it', async () => {
        const { element, fixture, module, screen } = await open(BEACH);
        const choices = TestBed.inject(AddonModChoiceProvider);
        const before = await choices.getOptions(Number(module.instance));
        const late = Promise.withResolvers<AddonModChoiceOption[]>();
        const read = vi.spyOn(choices, 'getOptions').mockReturnValueOnce(late.promise);
        const refreshing = screen.doRefresh();
        await vi.waitUntil(() => read.mock.calls.length);
        pick(element, 'South');
        press(element, 'Save');
        await vi.waitUntil(() => read.mock.calls.length > 1 && !screen.isSending());

        late.resolve(before);
        await refreshing;
        await fixture.whenStable();
        expect(getPicked(element)).toEqual(['South beach']);
    });

    it('show no results that are not published, though the user has voted without a network', async () => {
        const { element, fixture, screen } = await open(BEACH);
        setOnline(false);
        pick(element, 'Harbour');
        press(element, 'Save');
        await vi.waitUntil(() => !screen.isSending() && screen.hasOffline());
        await screen.doRefresh();
        expect(getPicked(element)).toEqual(['Harbour beach']);
        expect(element.querySelector('core-chart')).toBeNull();

        // The site has the vote, but does not tell yet how many there are.
        tests.site.control.fail('error500', 'mod_choice_get_choice_results');
        setOnline(true);
        // What travels in one request with the results fails with them, and is sent again.
        await vi.waitFor(() => syncNow());
        await screen.doRefresh();
        await fixture.whenStable();
        expect(screen.hasOffline()).toBe(false);
        expect(element.querySelector('core-chart')).toBeNull();
        tests.site.control.behave();
        await screen.doRefresh();
        await vi.waitUntil(() => element.querySelector('core-chart'));
    });

    it('add what was picked to what was picked elsewhere meanwhile, where there can be several answers', async () => {
        const { instance, id } = await tests.getModule(SHOES);
        tests.site.control.changeModule(id, { settings: { allowupdate: true } });
        const act = (...places: number[]) =>
            tests.site.control.act('student', 'mod_choice_submit_choice_response', {
                choiceid: instance,
                responses: places.map((place) => Number(instance) * 100 + place),
            });
        await act(1, 2);
        const { element, screen } = await open(SHOES);
        pick(element, 'Boots');
        pick(element, 'Bare feet');
        await act(1, 2, 4);
        press(element, 'Save');
        await vi.waitUntil(() => screen.isSending());
        await vi.waitUntil(() => !screen.isSending());
        expect(await getAnswer(SHOES)).toEqual(['Sandals', 'Bare feet', 'Nothing of this']);
    });

    it.each([
        ['all were taken back', true],
        ['others were picked, which arrived although the reply was lost', false],
    ])('send what was picked last where there can be several answers and %s before', async (_what, isTakenBack) => {
        const { instance, id } = await tests.getModule(SHOES);
        tests.site.control.changeModule(id, { settings: { allowupdate: true } });
        const choiceid = Number(instance);
        await tests.site.control.act('student', 'mod_choice_submit_choice_response', {
            choiceid,
            responses: [choiceid * 100 + 1, choiceid * 100 + 2],
        });
        const { element, screen } = await open(SHOES);
        if (isTakenBack) {
            setOnline(false);
            press(element, 'Remove');
            await (await TestBed.inject(TestOverlays).nextAlert()).press('Delete');
        } else {
            tests.site.control.fail('truncated', 'mod_choice_submit_choice_response', 1);
            ['Boots', 'Sandals', 'Bare feet'].forEach((text) => pick(element, text));
            press(element, 'Save');
        }
        await vi.waitUntil(() => screen.hasOffline());
        await vi.waitUntil(() => !screen.isSending());
        setOnline(false);
        getPicked(element).forEach((text) => pick(element, text));
        pick(element, 'Nothing');
        press(element, 'Save');
        await vi.waitUntil(async () => (await getWaiting())[0]?.responses.includes(choiceid * 100 + 4));
        setOnline(true);
        await syncNow();
        expect(await getAnswer(SHOES)).toEqual(['Nothing of this']);
    });

    it('take nothing for arrived because an earlier answer is there, which had more', async () => {
        const { id } = await tests.getModule(SHOES);
        tests.site.control.changeModule(id, { settings: { allowupdate: true } });
        const { element, screen } = await open(SHOES);
        const saveWithout = async (failure: 'truncated' | 'cut') => {
            tests.site.control.fail(failure, 'mod_choice_submit_choice_response', 1);
            press(element, 'Save');
            await vi.waitUntil(() => screen.isSending());
            await vi.waitUntil(() => !screen.isSending());
        };
        ['Boots', 'Sandals'].forEach((text) => pick(element, text));
        await saveWithout('truncated');
        pick(element, 'Boots');
        await saveWithout('cut');
        expect([await getAnswer(SHOES), await getWaiting()]).toEqual([['Boots', 'Sandals'], [expect.anything()]]);
        await syncNow();
        expect([await getAnswer(SHOES), await getWaiting()]).toEqual([['Sandals'], []]);
    });

    it('keep what was picked but not saved through a refresh and a synchronisation', async () => {
        const { element, screen, module } = await open(BEACH);
        pick(element, 'cove');
        await screen.doRefresh();
        const result = { activityId: String(module.instance), warnings: [], updated: true };
        TestBed.inject(CoreEventsProvider).trigger(AddonModChoiceSyncProvider.AUTO_SYNCED, result, tests.siteId);
        await vi.waitUntil(() => screen.refreshIcon() === 'refresh');
        expect(getPicked(element)).toEqual(['The cove behind the lighthouse']);
        expect(await getAnswer(BEACH)).toEqual([]);
    });

    it('leave somebody their half choice when it turns out to be too late, which they hear from the site', async () => {
        const { element, module, screen } = await open(BEACH);
        pick(element, 'cove');
        tests.site.control.changeModule(module.id, { settings: { timeclose: 1 } });
        await TestBed.inject(AddonModChoiceProviderForScripts).invalidateChoiceData(module.course!);
        await screen['screen'].renew();
        await vi.waitFor(() => expect(element.textContent).toContain('Closed since'));
        expect(getPicked(element)).toEqual(['The cove behind the lighthouse']);
        press(element, 'Save');
        await TestBed.inject(TestOverlays).nextAlert();
        expect(await getAnswer(BEACH)).toEqual([]);
    });

    it('let people go when they cannot be loaded', async () => {
        tests.site.control.fail('error500', 'mod_choice_get_choices_by_courses');
        const { screen } = await open(BEACH);
        expect(screen.loadError()).not.toBe('');
        expect(await screen['unsaved'].canLeave()).toBe(true);
    });

    it('keep what was picked when the app is stopped, until it is saved or overtaken', async () => {
        const getDraft = (id: number) =>
            TestBed.inject(CoreEditorOfflineProvider)
                .getDraft('module', id, 'options')
                .catch(() => undefined);
        const pickAndStop = async (text: string) => {
            const { element, module } = await open(BEACH);
            pick(element, text);
            // It is there, and empty, as soon as the form is.
            await vi.waitUntil(async () => (await getDraft(module.id))?.drafttext);
            await tests.restart();
        };
        await pickAndStop('South');
        const { element, module, screen } = await open(BEACH);
        await vi.waitFor(() => expect(getPicked(element)).toEqual(['South beach']));
        expect(await screen['unsaved'].hasBegun()).toBe(true);
        press(element, 'Save');
        await vi.waitUntil(() => element.textContent.includes('Remove my choice'));
        await vi.waitUntil(async () => !(await getDraft(module.id)));
        expect(await screen['unsaved'].canLeave()).toBe(true);

        await pickAndStop('cove');
        const choiceid = Number(module.instance);
        await tests.site.control.act('student', 'mod_choice_submit_choice_response', {
            choiceid,
            responses: [choiceid * 100 + 2],
        });
        await TestBed.inject(AddonModChoiceProvider).invalidateOptions(choiceid);
        const resume = vi.spyOn(TestBed.inject(CoreEditorOfflineProvider), 'resumeDraft');
        const later = await open(BEACH);
        await vi.waitUntil(() => resume.mock.results.length);
        await resume.mock.results[0].value;
        await later.fixture.whenStable();
        expect(getPicked(later.element)).toEqual(['Harbour beach']);
    });
});

it.each([
    [[2, 3], 0, [false, true, true], [4, 5, 6]],
    [[1], 1, [false, true, false], [4, 5, 5]],
    [[], 1, [false, false, false], [4, 4, 5]],
    [[9], 0, [false, false, false], [4, 4, 5]],
])('a choice shows the answer %j (taken back: %i) before the site knows it', (responses, deleting, checked, counts) => {
    const options = [1, 2, 3].map((id) => ({ id, checked: id < 3, countanswers: 5 }) as AddonModChoiceOption);
    enterResponse(options, { responses, deleting });
    // Once more: the site may have told it meanwhile.
    if (!deleting) {
        enterResponse(options, { responses, deleting });
    }
    expect(options.map((option) => option.checked)).toEqual(checked);
    expect(options.map(({ countanswers }) => countanswers)).toEqual(counts);
});

it.each([
    ['a first vote', [], [2], [2, 2], [50, 50], ['Ann', 'Ben'], ['Cy', 'Me']],
    ['another vote', [1], [2], [1, 2], [33.3, 66.7], ['Ann'], ['Cy', 'Me']],
    ['no vote any more', [1], [], [1, 1], [50, 50], ['Ann'], ['Cy']],
])('results show %s before the site knows it', (_what, before, after, counts, percentages, ...names) => {
    const me = { userid: 9, fullname: 'Me' };
    const others = [[{ userid: 1, fullname: 'Ann' }], [{ userid: 3, fullname: 'Cy' }]];
    others[0].push(before.length ? me : { userid: 2, fullname: 'Ben' });
    const results = [1, 2].map((id) => ({
        id,
        numberofuser: others[id - 1].length,
        percentageamount: (100 * others[id - 1].length) / 3,
        userresponses: others[id - 1],
    })) as AddonModChoiceResult[];
    enterVote(results, { before, after }, me);
    expect(results.map(({ numberofuser }) => numberofuser)).toEqual(counts);
    expect(results.map(({ percentageamount }) => Number(percentageamount.toFixed(1)))).toEqual(percentages);
    expect(results.map(({ userresponses }) => userresponses.map(({ fullname }) => fullname))).toEqual(names);
});
