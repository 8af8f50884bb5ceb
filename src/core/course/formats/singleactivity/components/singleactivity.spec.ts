import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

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
