import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';

import { CoreCourseModuleDelegate } from '../../../providers/module-delegate';
import { CoreCourseModuleData } from '../../../providers/records';
import { CoreCourseFormatSingleActivityComponent } from './singleactivity';

@Component({
    selector: 'core-test-page',
    template: 'page {{ module()?.name }}',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class PageComponent {
    readonly module = input<CoreCourseModuleData>();
}

@Component({
    selector: 'core-test-quiz',
    template: 'quiz {{ module()?.name }}',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class QuizComponent extends PageComponent {}

@Component({ selector: 'core-test-played', template: '' })
class PlayedComponent {
    ionViewCanLeave(): boolean {
        return false;
    }
}

it('a course of one activity gets another screen when the teacher puts another type of activity there', async () => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    vi.spyOn(TestBed.inject(CoreCourseModuleDelegate), 'getMainComponent').mockImplementation(
        async (_, __, { modname }) => (modname === 'page' ? PageComponent : QuizComponent) as never,
    );
    const fixture = TestBed.createComponent(CoreCourseFormatSingleActivityComponent);
    fixture.componentRef.setInput('course', { id: 5 });

    for (const [modname, name] of [
        ['page', 'one'],
        ['page', 'two'],
        ['quiz', 'three'],
    ]) {
        const module = { id: 1, instance: 1, name, modname };
        fixture.componentRef.setInput('sections', [{ id: 1, name: '', modules: [module] }]);
        await vi.waitFor(() => {
            fixture.detectChanges();
            expect(fixture.nativeElement.textContent.trim()).toBe(`${modname} ${name}`);
        });
    }
});

it('a course of one activity says what opens it while that is locked', async () => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    const getMainComponent = vi.spyOn(TestBed.inject(CoreCourseModuleDelegate), 'getMainComponent');
    getMainComponent.mockResolvedValue(PageComponent as never);
    const fixture = TestBed.createComponent(CoreCourseFormatSingleActivityComponent);
    const module = { id: 1, instance: 1, name: 'one', modname: 'page' };
    const show = (changes: Partial<CoreCourseModuleData>) => {
        fixture.componentRef.setInput('course', { id: 5 });
        fixture.componentRef.setInput('sections', [{ id: 1, name: '', modules: [{ ...module, ...changes }] }]);
    };
    fixture.autoDetectChanges();
    const element = fixture.nativeElement as HTMLElement;
    show({ uservisible: false, availabilityinfo: '<p>Not available until 9:00</p>' });
    await vi.waitFor(() => expect(element.textContent).toContain('Not available until 9:00'));
    expect(getMainComponent).not.toHaveBeenCalled();
    show({ uservisible: true });
    await vi.waitFor(() => expect(element.textContent.trim()).toBe('page one'));
});

it('a course of one activity is left only if that lets people go', async () => {
    TestBed.configureTestingModule({ imports: [TestStackModule], providers: [provideTesting()] });
    vi.spyOn(TestBed.inject(CoreCourseModuleDelegate), 'getMainComponent').mockResolvedValue(PlayedComponent as never);
    const nav = TestBed.inject(NavController);
    nav.setShown([{ name: 'Below', params: {} }, TestBed.inject(NAV_PAGE)]);
    const fixture = TestBed.createComponent(CoreCourseFormatSingleActivityComponent);
    fixture.componentRef.setInput('course', { id: 5 });
    fixture.componentRef.setInput('sections', [{ id: 1, name: '', modules: [{ id: 1, name: 'one', modname: 'page' }] }]);
    fixture.autoDetectChanges();
    await vi.waitUntil(() => nav.mayRefuse());
    expect([await nav.hasBegun(), await nav.pop()]).toEqual([true, false]);
    fixture.destroy();
    expect([nav.mayRefuse(), await nav.pop()]).toEqual([false, true]);
});
