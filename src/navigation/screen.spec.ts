import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreEventsProvider } from '@providers/events';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { TestStack, TestStackModule } from '@testing/stack';
import { useTexts } from '@testing/texts';

import { NAV_PAGE } from './nav-controller';
import { CoreContentScreen, CoreScreen } from './screen';

@Component({ selector: 'core-test-screen', template: '' })
class ScreenComponent {
    readonly screen = new CoreScreen();
}

@Component({ selector: 'core-test-content', template: '' })
class ContentComponent {
    readonly read = vi.fn<(tellAge: () => void) => unknown>();
    readonly screen = new CoreContentScreen(
        (tellAge) => this.read(tellAge),
        ({ cacheKey }) => cacheKey !== 'other',
    );
}

describe('CoreScreen', () => {
    it('ends what it listens to with the component, and tells nobody of what fails later', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const overlays = TestBed.inject(TestOverlays);
        const events = TestBed.inject(CoreEventsProvider);
        const fixture = TestBed.createComponent(ScreenComponent);
        const { screen } = fixture.componentInstance;
        const heard: string[] = [];
        screen.on('test_event', () => heard.push('early'));
        screen.on('test_event', () => heard.push('stopped')).off();
        events.trigger('test_event', undefined);
        expect(heard).toEqual(['early']);
        screen.showError('First', '');
        await overlays.nextAlert();

        fixture.destroy();
        screen.on('test_event', () => heard.push('late'));
        events.trigger('test_event', undefined);
        screen.showError('Second', '');
        await Promise.resolve();
        expect(heard).toEqual(['early']);
        expect(overlays.alerts).toHaveLength(1);
    });

    it('tells of a change that has failed also when people have gone on, and then what it was', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts();
        const overlays = TestBed.inject(TestOverlays);
        const fixture = TestBed.createComponent(ScreenComponent);
        const { screen } = fixture.componentInstance;
        screen.showFailedChange('No answer', 'Not deleted');
        const alert = await overlays.nextAlert();
        expect(alert.options.message).not.toContain('Not deleted');
        await alert.press('OK');

        fixture.destroy();
        screen.showFailedChange(new CoreCanceledError(), 'Not deleted');
        screen.showFailedChange('No answer', 'Not deleted');
        expect((await overlays.nextAlert()).options.message).toMatch(/Not deleted.*No answer/s);
        expect(overlays.alerts).toHaveLength(2);
    });

    it('ends what it holds once, and neither begins nor goes on with anything when it is gone', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(ScreenComponent);
        const { screen } = fixture.componentInstance;
        const log: string[] = [];
        const begin = (name: string) => () => {
            log.push(`begin ${name}`);

            return { name, end: () => log.push(`end ${name}`) };
        };
        const early = screen.hold(begin('early'));
        early.end();
        early.end();
        expect(screen.hold(begin('kept')).name).toBe('kept');
        expect(await screen.ask(() => 'answer')).toBe('answer');
        await expect(screen.ask(() => Promise.reject(new Error('refused')))).rejects.toThrow('refused');

        const answers = [Promise.withResolvers<string>(), Promise.withResolvers<string>()];
        const asked = answers.map(({ promise }) => screen.ask(() => promise));
        fixture.destroy();
        early.end();
        answers[0].resolve('late');
        answers[1].reject(new Error('late'));
        for (const answer of [...asked, screen.ask(begin('asked late'))]) {
            await expect(answer).rejects.toBeInstanceOf(CoreCanceledError);
        }
        expect(() => screen.hold(begin('late'))).toThrow(CoreCanceledError);
        expect(log).toEqual(['begin early', 'end early', 'begin kept', 'end kept']);
    });

    it('is gone as soon as its page slides out, or the one around it, unless that stays after all', async () => {
        TestBed.configureTestingModule({ imports: [TestStackModule], providers: [provideTesting()] });
        const [stack, page] = [TestBed.inject(TestStack), TestBed.inject(NAV_PAGE)];
        const details = new TestStack(stack.controller, page);
        const item = { name: 'TestItem', params: {} };
        details.controller.setShown([item]);
        stack.controller.setShown([{ name: 'TestList', params: {} }, page]);
        const { screen } = TestBed.createComponent(ScreenComponent).componentInstance;
        const answer = Promise.withResolvers<string>();
        const asked = screen.ask(() => answer.promise);
        vi.spyOn(stack, 'show').mockImplementation(async () => {
            expect([screen.isGone, details.controller.isLeaving(item)]).toEqual([true, true]);
            answer.resolve('late');
            await expect(asked).rejects.toBeInstanceOf(CoreCanceledError);

            return false;
        });
        expect(await stack.controller.pop()).toBe(false);
        expect(await screen.ask(() => 'answer')).toBe('answer');
    });

    it('rests while people are elsewhere for long, and goes on when they are back', () => {
        vi.useFakeTimers();
        const looks: (() => void)[] = [];
        vi.stubGlobal(
            'IntersectionObserver',
            class {
                constructor(look: () => void) {
                    looks.push(look);
                }
                observe(): void {}
                disconnect(): void {}
            },
        );
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const page = document.createElement('div');
        page.className = 'ion-page';
        const fixture = TestBed.createComponent(ScreenComponent);
        page.append(fixture.nativeElement);
        const run = vi.fn();
        const count = (minutes: number) => {
            run.mockClear();
            vi.advanceTimersByTime(minutes * 60_000);

            return run.mock.calls.length;
        };
        page.checkVisibility = () => true;
        const repeated = fixture.componentInstance.screen.repeat(run, 10_000);
        expect(count(10)).toBe(60);
        page.checkVisibility = () => false;
        expect(count(1)).toBe(6);
        count(5);
        expect(count(60)).toBe(0);
        page.checkVisibility = () => true;
        looks.forEach((look) => look());
        expect(run).toHaveBeenCalledOnce();
        expect(count(1)).toBe(6);
        repeated.end();
        expect(count(1)).toBe(0);
        vi.unstubAllGlobals();
        vi.useRealTimers();
    });

    it('tells nobody on another screen that it could not be read anew', () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const showError = vi.spyOn(CoreScreen.prototype, 'showError').mockReturnValue();
        const page = document.createElement('div');
        page.className = 'ion-page';
        const fixture = TestBed.createComponent(ContentComponent);
        page.append(fixture.nativeElement);
        const { screen } = fixture.componentInstance;

        page.checkVisibility = () => false;
        screen.showLoadError('Failed', '', true);
        expect(showError).not.toHaveBeenCalled();
        page.checkVisibility = () => true;
        screen.showLoadError('Failed', '', true);
        expect(showError).toHaveBeenCalledOnce();
        showError.mockRestore();
    });

    it('takes over what a slow site says late, once people see it, or tells how old it is', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const looks: (() => void)[] = [];
        vi.stubGlobal(
            'IntersectionObserver',
            class {
                constructor(look: () => void) {
                    looks.push(look);
                }
                observe(): void {}
                disconnect(): void {}
            },
        );
        const showError = vi.spyOn(CoreScreen.prototype, 'showError').mockReturnValue();
        const toast = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast');
        const say = (cacheKey: string) =>
            TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.LATE_ANSWER, {
                cacheId: `id of ${cacheKey}`,
                cacheKey,
                storedAt: 1,
            });
        const page = document.createElement('div');
        page.className = 'ion-page';
        const fixture = TestBed.createComponent(ContentComponent);
        page.append(fixture.nativeElement);
        const { read, screen } = fixture.componentInstance;

        ['other', 'a', 'b', 'c'].forEach((cacheKey) => screen.reader.note(`id of ${cacheKey}`));
        say('other');
        say('what another screen has asked');
        expect(read).not.toHaveBeenCalled();
        const reading = Promise.withResolvers<void>();
        read.mockImplementationOnce(() => {
            // Nobody has asked for it, so nobody hears that it failed.
            screen.showLoadError('Failed', '', true);

            return reading.promise;
        });
        say('a');
        say('b');
        say('c');
        expect(read).toHaveBeenCalledOnce();
        expect(showError).not.toHaveBeenCalled();
        // This is of a load that somebody has asked for meanwhile.
        screen.showLoadError('Failed', '', true);
        expect(showError).toHaveBeenCalledOnce();
        reading.reject(new Error());
        await vi.waitFor(() => expect(read).toHaveBeenCalledTimes(2));

        page.checkVisibility = () => false;
        await new Promise((resolve) => setTimeout(resolve));
        say('a');
        say('b');
        looks.forEach((look) => look());
        expect(read).toHaveBeenCalledTimes(2);
        read.mockImplementation((tellAge) => tellAge());
        page.checkVisibility = () => true;
        looks.forEach((look) => look());
        expect(read).toHaveBeenCalledTimes(3);
        await new Promise((resolve) => setTimeout(resolve));
        say('a');
        expect(read).toHaveBeenCalledTimes(4);
        expect(toast).toHaveBeenCalledOnce();

        // Somebody has written what concerns it.
        const write = (...cacheKeys: string[]) =>
            TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.ANSWERS_OUTDATED, { cacheKeys });
        screen.reader.note('1', { cacheKey: 'course:1:grades' });
        await new Promise((resolve) => setTimeout(resolve));
        write('course:', 'course:1:grades');
        expect(read).toHaveBeenCalledTimes(5);
        await new Promise((resolve) => setTimeout(resolve));
        write('course:11:', 'course:1');
        expect(read).toHaveBeenCalledTimes(5);

        fixture.destroy();
        say('a');
        write('course:');
        expect(read).toHaveBeenCalledTimes(5);
        showError.mockRestore();
        vi.unstubAllGlobals();
    });
});
