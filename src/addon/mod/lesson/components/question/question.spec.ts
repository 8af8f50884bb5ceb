import { TestBed } from '@angular/core/testing';

import { useActivities } from '@testing/activities';
import { TestOverlays } from '@testing/overlays';
import { TestStackModule } from '@testing/stack';
import { useTexts } from '@testing/texts';

import type { AddonModLessonField } from '../../classes/page-html';
import { AddonModLessonModule } from '../../lesson.module';
import { AddonModLessonQuestionComponent } from './question';

describe('A question of a lesson', () => {
    useActivities(AddonModLessonModule, TestStackModule);

    const ask = async (fields: AddonModLessonField[], retake = 0) => {
        const fixture = TestBed.createComponent(AddonModLessonQuestionComponent);
        const inputs = { question: { hidden: {}, fields }, pageId: 3, retake, component: 'x', cmId: 1, courseId: 1 };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        const answered = vi.fn();
        fixture.componentInstance.answered.subscribe(answered);
        fixture.autoDetectChanges();
        await fixture.whenStable();
        await fixture.componentInstance['drafts'].allBack(fixture.componentInstance['form']());
        const form = (fixture.nativeElement as HTMLElement).querySelector('form')!;
        const submit = () => fixture.componentInstance['submit'](new Event('submit'));

        return { answered, fixture, form, submit };
    };

    it.each([
        ['3,5 cm', ',', '3.5'],
        ['12,5 %', '.', '12.5'],
        ['−2.5', ',', '-2.5'],
        ['about 3', '.', 'about 3'],
        ['2 3/4', '.', '2'],
        ['10 000,5 m', ',', '10000.5'],
        ['1.5e3 m', '.', '1500'],
        ['3.', '.', '3'],
        ['1,250 kg', ',', '1.25'],
        ['1,250 kg', '.', undefined],
        ['1.250', ',', undefined],
        ['٣٫٥ سم', '٫', '3.5'],
        ['٣،٥', '٫', '3.5'],
        ['٠', '٫', '0'],
        ['1 250,50 €', ',', '1250.5'],
    ])('sends the number at the start of "%s", with "%s" for decimals, as %s', async (typed, separator, sent) => {
        useTexts({ 'core.decsep': separator });
        const { answered, form, submit } = await ask([{ kind: 'text', name: 'answer', value: '', isNumber: true }]);
        form.querySelector('input')!.value = typed;
        await submit();
        if (sent === undefined) {
            // It could be two, and costs no try.
            await (await TestBed.inject(TestOverlays).nextAlert()).press('OK');
            expect(answered).not.toHaveBeenCalled();
        } else {
            expect(answered).toHaveBeenCalledWith({ answer: sent });
        }
    });

    const choice = (type: 'radio' | 'checkbox', name: string, value: string, label = value): AddonModLessonField => ({
        kind: 'choice',
        type,
        name,
        value,
        label,
        isChecked: false,
    });

    it('comes back as it was filled in, until it was answered', async () => {
        const options = ['', 'a', 'b'].map((value) => ({ value, text: value }));
        const fields: AddonModLessonField[] = [
            { kind: 'text', name: 'text', value: '', isNumber: false },
            { kind: 'select', name: 'response[1]', value: '', label: '', options },
            choice('radio', 'answerid', '1'),
            choice('radio', 'answerid', '2'),
            choice('checkbox', 'answer[5]', '1'),
            choice('checkbox', 'answer[6]', '1'),
        ];
        const given = { text: 'a <b> & c', 'response[1]': 'b', answerid: '2', 'answer[6]': '1' };

        const first = await ask(fields);
        first.form.querySelector('input')!.value = given.text;
        first.form.querySelector('select')!.value = 'b';
        first.form.querySelector<HTMLInputElement>('[value="2"]')!.checked = true;
        first.form.querySelector<HTMLInputElement>('[name="answer[6]"]')!.checked = true;
        first.form.dispatchEvent(new Event('input'));
        first.fixture.destroy();

        const second = await ask(fields);
        await vi.waitFor(() => expect(second.form.querySelector('input')!.value).toBe(given.text));
        await second.submit();
        expect(second.answered).toHaveBeenCalledWith(given);
        second.fixture.componentInstance.unsaved.saved(true);
        second.fixture.destroy();

        const third = await ask(fields);
        await third.submit();
        expect(third.answered).toHaveBeenCalledWith({ text: '', 'response[1]': '' });
    });

    it('begins with what the site has, where the question, its answer or the retake is another than before', async () => {
        const text = (value: string): AddonModLessonField => ({ kind: 'text', name: 'text', value, isNumber: false });
        const show = async (fields: AddonModLessonField[], retake: number, fill?: (form: HTMLFormElement) => void) => {
            const { answered, fixture, form, submit } = await ask(fields, retake);
            await new Promise((resolve) => setTimeout(resolve));
            await submit();
            fill?.(form);
            form.dispatchEvent(new Event('input'));
            fixture.destroy();

            return answered.mock.lastCall![0];
        };
        await show([text(''), choice('radio', 'answerid', '1', 'Red')], 0);
        expect(await show([text('given in a browser')], 0)).toEqual({ text: 'given in a browser' });

        const tick = (form: HTMLFormElement) => {
            form.querySelector<HTMLInputElement>('[type=radio]')!.checked = true;
            form.querySelector<HTMLInputElement>('[type=text]')!.value = 'begun';
        };
        await show([text(''), choice('radio', 'answerid', '1', 'Red')], 0, tick);
        expect(await show([text(''), choice('radio', 'answerid', '1', 'Green')], 0)).toEqual({ text: 'begun' });
        expect(await show([text(''), choice('radio', 'answerid', '1', 'Red')], 1)).toEqual({ text: '' });
    });
});
