import { TestBed } from '@angular/core/testing';

import { useActivities } from '@testing/activities';
import { TestStackModule } from '@testing/stack';

import { AddonModFeedbackModule } from '../../feedback.module';
import { AddonModFeedbackOfflineProvider } from '../../providers/feedback-offline';
import { AddonModFeedbackFormPage } from './form';

const NAME = 'A feedback form';
const MEALS = '>>>>>Soup|Fish|Cake';

describe('What was answered on a page when the app was stopped', () => {
    const tests = useActivities(AddonModFeedbackModule, TestStackModule);

    beforeEach(() => {
        const items = [
            { typ: 'textfield', name: 'Home?', presentation: '30|255' },
            { typ: 'textfield', name: 'Wishes?', presentation: '30|255' },
            { typ: 'multichoice', name: 'Meals?', presentation: `c${MEALS}` },
            { typ: 'multichoice', name: 'Best?', presentation: `d${MEALS}` },
            { typ: 'pagebreak', name: '', presentation: '' },
            { typ: 'textfield', name: 'More?', presentation: '30|255' },
        ];
        tests.site.control.changeModule(tests.site.control.findModule(NAME), { settings: { items, canRepeat: true } });
    });

    const open = async (page?: number) => {
        const module = await tests.getModule(NAME);
        const fixture = TestBed.createComponent(AddonModFeedbackFormPage);
        fixture.componentRef.setInput('module', module);
        fixture.componentRef.setInput('courseId', module.course);
        fixture.componentRef.setInput('page', page);
        fixture.autoDetectChanges();
        const screen = fixture.componentInstance;
        await vi.waitUntil(() => screen['feedbackLoaded']());
        await fixture.whenStable();
        const root: HTMLElement = fixture.nativeElement;

        return {
            instance: Number(module.instance),
            page: screen['currentPage'](),
            items: screen['items'](),
            read: () =>
                screen['items']().map(({ value, choices, subtype }) =>
                    subtype === 'c' ? choices!.flatMap(({ checked, label }) => (checked ? [label] : [])) : value,
                ),
            write: (index: number, text: string) => {
                const field = root.querySelectorAll<HTMLInputElement>('input[type=text]')[index];
                field.value = text;
                field.dispatchEvent(new Event('input', { bubbles: true }));
            },
            /** Hands the page in, after a while on it. */
            send: async (captcha: string) => {
                screen['readAt'] = 0;
                screen['items']().find(({ typ }) => typ === 'captcha')!.value = captcha;
                await screen['gotoPage'](false);

                return !!screen['completion']();
            },
            tick: (index: number) => root.querySelectorAll<HTMLInputElement>('input[type=checkbox]')[index].click(),
            /** Kills the app, once the answers are stored. */
            stop: async () => {
                await screen['draft']['saving'];
                await tests.restart();
            },
        };
    };
    type Form = Awaited<ReturnType<typeof open>>;
    /** Answers the first page at the desk. */
    const answerElsewhere = ({ instance, items }: Form, [home, wishes]: string[], meals: number[], best = 0) => {
        const [first, second, third, fourth] = items.map(({ typ, id }) => `${typ}_${id}`);
        const boxes = [0, 1, 2, 3].map((meal) => ({ name: `${third}[${meal}]`, value: meals.includes(meal) ? meal : 0 }));
        const texts = [
            { name: first, value: home },
            { name: second, value: wishes },
        ];

        return tests.site.control.act('student', 'mod_feedback_process_page', {
            feedbackid: instance,
            page: 0,
            responses: [...texts, ...boxes, { name: `${fourth}[0]`, value: best }],
            goprevious: 0,
        });
    };

    it('takes the place of no newer answer, and leads nowhere if nothing of it is left', async () => {
        const first = await open();
        first.write(0, 'In a tent');
        first.tick(0);
        await first.stop();
        await answerElsewhere(first, ['On a boat', 'More seals'], [2, 3], 3);

        const findDrafts = () => TestBed.inject(AddonModFeedbackOfflineProvider).drafts.getAll({});
        expect((await open()).page).toBe(1);
        expect(await findDrafts()).toEqual([]);
        const again = await open(0);
        expect(again.read()).toEqual(['On a boat', 'More seals', ['Fish', 'Cake'], 3]);

        again.write(1, 'Fewer seals');
        await vi.waitUntil(async () => (await findDrafts()).length);
        again.write(1, 'More seals');
        await vi.waitUntil(async () => !(await findDrafts()).length);
        again.write(1, 'Fewer seals');
        await again.stop();
        await answerElsewhere(first, ['In a lighthouse', 'More seals'], [1], 3);
        const last = await open();
        expect([last.page, last.read()]).toEqual([0, ['In a lighthouse', 'Fewer seals', ['Soup'], 3]]);
    });

    it('outlasts a captcha that the site does not accept', async () => {
        const items = [
            { typ: 'textfield', name: 'Since when?', presentation: '30|255' },
            { typ: 'pagebreak', name: '', presentation: '' },
            { typ: 'textfield', name: 'Home?', presentation: '30|255' },
            { typ: 'captcha', name: 'Are you a person?', presentation: '', required: true },
        ];
        tests.site.control.changeModule(tests.site.control.findModule(NAME), { settings: { items } });
        const first = await open(1);
        first.write(0, 'In a tent');
        expect(await first.send('a robot')).toBe(false);
        await first.stop();

        const form = await open(1);
        expect(form.read()[0]).toBe('In a tent');
        expect(await form.send('a robot')).toBe(false);
        expect(await form.send('a person')).toBe(true);
    });
});
