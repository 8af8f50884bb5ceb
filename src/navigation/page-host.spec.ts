import { ChangeDetectionStrategy, Component, EnvironmentInjector, Injector, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CorePageHost } from './page-host';

@Component({
    selector: 'core-test-work-page',
    template: '{{ cmId() }}, {{ courseId() }}, {{ submissionId() }}, {{ assessmentId() }}',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class WorkPage {
    readonly cmId = input.required<number>();
    readonly courseId = input<number>();
    readonly submissionId = input<number>();
    readonly assessmentId = input<number>();
}

describe('A page that asks for ids', () => {
    it.each([
        [{ cmId: 1, courseId: 2, submissionId: 3, other: 4 }, '1, 2, 3, '],
        [{ module: { id: 1 }, courseId: 2, submission: { id: 3 }, assessment: { id: 5, assessmentid: 4 } }, '1, 2, 3, 4'],
        [{ module: { id: 1 }, cmId: 7, submission: {} }, '7, , , '],
    ])('finds them in %j', async (params, text) => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        const host = new CorePageHost(TestBed.inject(EnvironmentInjector));
        const page = await host.attach(document.body, WorkPage, params, TestBed.inject(Injector));

        expect(page.textContent).toBe(text);
        host.destroy();
    });
});
