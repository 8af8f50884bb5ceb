import { NgModule } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';

import { CoreRemarkFormComponent } from '@core/editor/components/remark-form/remark-form';
import { CoreModalRef } from '@navigation/modals';
import { useActivities } from '@testing/activities';
import { killInEachStep } from '@testing/killed';
import { TestStackModule } from '@testing/stack';

import { CoreCommentsModule } from '../../comments.module';
import { CoreCommentsSyncProvider } from '../../providers/sync';
import { CoreCommentsAddPage } from './add';

@NgModule({ providers: [{ provide: CoreModalRef, useValue: { dismiss: async () => true } }] })
class TestModalModule {}

describe('A new comment', () => {
    const tests = useActivities(CoreCommentsModule, TestModalModule, TestStackModule);

    it('is either a draft or sent, in whatever step the app is killed', async () => {
        const of = { contextlevel: 'user', instanceid: 3, component: 'blog', itemid: 2, area: 'format_blog' };
        const { contextlevel: contextLevel, instanceid: instanceId, component: componentName, itemid: itemId, area } = of;
        const places = await killInEachStep(tests, {
            draft: {
                contextLevel,
                contextInstanceId: instanceId,
                elementId: 'comment',
                extraParams: { component: componentName, item: itemId, area },
            },
            tables: 'core_comments',
            component: CoreCommentsSyncProvider.COMPONENT,
            activityId: [contextLevel, instanceId, componentName, itemId, area].join('#'),
            async write(text) {
                const fixture = TestBed.createComponent(CoreCommentsAddPage);
                Object.entries({ contextLevel, instanceId, componentName, itemId, area }).forEach(([name, value]) =>
                    fixture.componentRef.setInput(name, value),
                );
                fixture.autoDetectChanges();
                const form = fixture.debugElement.query(By.directive(CoreRemarkFormComponent))
                    .componentInstance as CoreRemarkFormComponent;
                const field = (fixture.nativeElement as HTMLElement).querySelector('textarea')!;
                field.value = text;
                field.dispatchEvent(new Event('input', { bubbles: true }));

                return () => form['submit'](new Event('submit'));
            },
            synchronise: () => TestBed.inject(CoreCommentsSyncProvider).syncWaiting(tests.siteId),
            async readSite() {
                const answer = await tests.site.control.act('student', 'core_comment_get_comments', of);

                return (answer as { comments: { content: string }[] }).comments.map(({ content }) => content);
            },
        });
        expect(places.length).toBeGreaterThan(1);
        expect(places).toEqual(places.map(() => 1));
    });
});
