import { NgModule } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreModalRef } from '@navigation/modals';
import { useActivities } from '@testing/activities';
import { writeInEditor } from '@testing/killed';
import { TestOverlays } from '@testing/overlays';
import { TestStackModule } from '@testing/stack';

import { AddonModAssignModule } from '../../assign.module';
import { AddonModAssignFeedbackModule } from '../../feedback/feedback.module';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignFeedbackDelegate } from '../../providers/feedback-delegate';
import type { AddonModAssignPlugin } from '../../providers/records';
import { AddonModAssignEditFeedbackModalPage } from './edit-feedback-modal';

@NgModule({ providers: [{ provide: CoreModalRef, useValue: {} }] })
class TestModalModule {}

describe('The comment of a grader', () => {
    const tests = useActivities(AddonModAssignModule, AddonModAssignFeedbackModule, TestModalModule, TestStackModule);

    // The emulated browser lacks it.
    beforeEach(() => void (document.execCommand = () => true));

    it.each([
        ['as it was begun earlier', undefined, true],
        ['changed back to what the site has', 'Good.', false],
    ])('can be left without a question only if nothing gets lost: %s', async (_how, written, canLeave) => {
        const { id, course } = await tests.getModule('Sketches of a stone');
        const assign = await TestBed.inject(AddonModAssignProvider).getAssignment(course!, id);
        const plugin: AddonModAssignPlugin = { type: 'comments', name: '', editorfields: [{ text: '<p>Good.</p>' }] };
        const draft = { text: '<p>Better.</p>', format: 1 };
        await TestBed.inject(AddonModAssignFeedbackDelegate).saveFeedbackDraft(assign.id, 5, plugin, draft);
        const fixture = TestBed.createComponent(AddonModAssignEditFeedbackModalPage);
        Object.entries({ assign, plugin, userId: 5 }).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => element.querySelector('[role=textbox]')?.textContent === 'Better.');
        if (written) {
            await writeInEditor(element, written);
        }

        const leaving = fixture.componentInstance['unsaved'].canLeave();
        if (!canLeave) {
            await (await TestBed.inject(TestOverlays).nextAlert()).dismiss();
        }
        expect(await leaving).toBe(canLeave);
    });
});
