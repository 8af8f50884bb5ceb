import { TestBed } from '@angular/core/testing';

import { CoreUserProvider } from '@core/user/providers/user';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseModuleCompletionData } from '../../providers/records';
import { CoreCourseModuleCompletionComponent } from './module-completion';

describe('CoreCourseModuleCompletionComponent', () => {
    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts();
    });

    function show(values: Partial<CoreCourseModuleCompletionData>) {
        const completion = { cmid: 7, state: 0, tracking: 1, timecompleted: 0, courseId: 2, valueused: false, ...values };
        const fixture = TestBed.createComponent(CoreCourseModuleCompletionComponent);
        fixture.componentRef.setInput('completion', completion);
        fixture.componentRef.setInput('moduleName', 'Tides');
        fixture.detectChanges();
        const host = fixture.nativeElement as HTMLElement;

        return {
            fixture,
            completion,
            button: host.querySelector('button')!,
            picture: () => {
                fixture.detectChanges();
                const image = host.querySelector('img');

                return image && [/completion-(.*)\.svg/.exec(image.src)![1], image.alt];
            },
        };
    }

    it.each([
        [{ tracking: 1, state: 1 }, 'manual-y', /^Done: Tides/],
        [{ tracking: 2, state: 2 }, 'auto-pass', /passed/],
        [{ tracking: 2, state: 3 }, 'auto-fail', /not passed/],
        [{ tracking: 1, state: 1, overrideby: 5 }, 'manual-y-override', /set by Ada/],
        // There is no such picture, but the words tell.
        [{ tracking: 2, state: 2, overrideby: 5 }, 'auto-pass', /set by Ada/],
    ])('shows %o in a picture and in words', async (values, name, text) => {
        vi.spyOn(TestBed.inject(CoreUserProvider), 'getProfile').mockResolvedValue({ id: 5, fullname: 'Ada' } as never);
        const { picture } = show(values);

        await vi.waitFor(() => expect(picture()).toEqual([name, expect.stringMatching(text)]));
    });

    it('changes at once, takes no second tap meanwhile, and goes back if the site refuses', async () => {
        const answer = Promise.withResolvers<{ status: boolean }>();
        const mark = vi.spyOn(TestBed.inject(CoreCourseProvider), 'markCompletedManually').mockReturnValue(answer.promise);
        const { button, picture, completion } = show({});

        button.click();
        button.click();
        // What is heard changes with what is seen.
        expect(picture()).toEqual(['manual-y', expect.stringMatching(/^Done/)]);
        expect(mark).toHaveBeenCalledOnce();

        answer.resolve({ status: false });
        await TestBed.inject(TestOverlays).nextAlert();
        expect(picture()![0]).toBe('manual-n');
        expect(completion.state).toBe(0);
    });

    it('leaves taps alone where only the site can mark', () => {
        const mark = vi.spyOn(TestBed.inject(CoreCourseProvider), 'markCompletedManually');
        for (const values of [{ tracking: 2 }, { cmid: 0 }]) {
            const event = new MouseEvent('click', { bubbles: true, cancelable: true });
            show(values).button.dispatchEvent(event);
            expect(event.defaultPrevented).toBe(false);
        }
        expect(mark).not.toHaveBeenCalled();
    });
});
