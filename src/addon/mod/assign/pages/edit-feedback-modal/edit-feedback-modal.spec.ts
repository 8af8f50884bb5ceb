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

const dismiss = vi.fn();

@NgModule({ providers: [{ provide: CoreModalRef, useValue: { dismiss, entered: Promise.resolve() } }] })
class TestModalModule {}

describe('The comment of a grader', () => {
    const tests = useActivities(AddonModAssignModule, AddonModAssignFeedbackModule, TestModalModule, TestStackModule);

    // The emulated browser lacks it.
    beforeEach(() => void (document.execCommand = () => true));

    /** Opens what was begun earlier for a student whose comment on the site is "Good.". */
    async function open(save?: () => Promise<void>) {
        const { id, course } = await tests.getModule('Sketches of a stone');
        const assign = await TestBed.inject(AddonModAssignProvider).getAssignment(course!, id);
        const plugin: AddonModAssignPlugin = { type: 'comments', name: '', editorfields: [{ text: '<p>Good.</p>' }] };
        const draft = { text: '<p>Better.</p>', format: 1 };
        await TestBed.inject(AddonModAssignFeedbackDelegate).saveFeedbackDraft(assign.id, 5, plugin, draft);
        const fixture = TestBed.createComponent(AddonModAssignEditFeedbackModalPage);
        const inputs = { assign, plugin, userId: 5, save };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => element.querySelector('[role=textbox]')?.textContent === 'Better.');

        return { element, page: fixture.componentInstance };
    }

    it('is kept before the way to its grade is free', async () => {
        const saving = Promise.withResolvers<void>();
        const save = vi.fn(() => saving.promise);
        const { element } = await open(save);
        element.querySelector('form')!.dispatchEvent(new Event('submit'));
        await vi.waitFor(() => expect(save).toHaveBeenCalledWith({ assignfeedbackcomments_editor: '<p>Better.</p>' }));
        await new Promise((resolve) => setTimeout(resolve));
        expect(dismiss).not.toHaveBeenCalled();
        saving.resolve();
        await vi.waitUntil(() => dismiss.mock.calls.length);
    });

    it.each([
        ['as it was begun earlier', undefined, true],
        ['changed back to what the site has', 'Good.', false],
    ])('can be left without a question only if nothing gets lost: %s', async (_how, written, canLeave) => {
        const { element, page } = await open();
        if (written) {
            await writeInEditor(element, written);
        }

        const leaving = page['unsaved'].canLeave();
        if (!canLeave) {
            await (await TestBed.inject(TestOverlays).nextAlert()).dismiss();
        }
        expect(await leaving).toBe(canLeave);
    });
});
