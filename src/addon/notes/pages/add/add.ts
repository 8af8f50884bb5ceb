import { AfterViewInit, ChangeDetectionStrategy, Component, inject, input, linkedSignal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEditorChoicesDraft } from '@core/editor/classes/choices-draft';
import { CoreRemarkFormComponent } from '@core/editor/components/remark-form/remark-form';
import { CHOICES_ID } from '@core/editor/providers/editor-offline';
import { CoreModalRef } from '@navigation/modals';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreWorkUnderWay } from '@providers/sync/under-way';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonNotesProvider } from '../../providers/notes';
import { AddonNotesSyncProvider } from '../../providers/notes-sync';
import { AddonNotesPublishState } from '../../providers/records';

/** Writes a note about a user. The modal gives who may read it, also if nothing was written. */
@Component({
    selector: 'page-addon-notes-add',
    template: `
        <core-remark-form
            heading="addon.notes.addnewnote"
            placeholder="addon.notes.note"
            saveText="addon.notes.addnewnote"
            [draft]="getDraft('note')"
            [minLength]="2"
            [send]="addNote"
            (sent)="close($event)"
            (closed)="closeModal()"
        >
            <div class="core-field">
                <label for="addon-notes-state">{{ 'addon.notes.publishstate' | translate }}</label>
                <select id="addon-notes-state" [value]="state()" (change)="state.set($any($event.target).value)">
                    @for (choice of states; track choice) {
                        <option [value]="choice" [selected]="choice === state()">
                            {{ 'addon.notes.' + choice + 'notes' | translate }}
                        </option>
                    }
                </select>
            </div>
        </core-remark-form>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreRemarkFormComponent, TranslatePipe],
})
export class AddonNotesAddPage implements AfterViewInit {
    readonly userId = input.required<number>();
    readonly courseId = input.required<number>();
    readonly type = input<AddonNotesPublishState>('personal');

    protected readonly state = linkedSignal(() => this.type());
    protected readonly states: AddonNotesPublishState[] = ['personal', 'course', 'site'];

    readonly modal = inject<CoreModalRef<{ type: AddonNotesPublishState; sent?: boolean }>>(CoreModalRef);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly form = viewChild.required(CoreRemarkFormComponent);
    private readonly notes = inject(AddonNotesProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    /** Whoever may read it is kept with what was written. */
    private readonly choices = new CoreEditorChoicesDraft<{ state: AddonNotesPublishState; isWritten: boolean }>({
        read: () => ({ state: this.state(), isWritten: this.form().hasText() }),
        show: ({ state, isWritten }) => {
            // Without a text it is what another list began with.
            if (isWritten) {
                this.state.set(state);
            }
        },
    });

    ngAfterViewInit(): void {
        void this.choices.follow(this.form().form()!.nativeElement, this.getDraft(CHOICES_ID), {});
    }

    protected readonly addNote = (text: string, draft: CoreOutboxDraft): Promise<boolean> => {
        return this.notes.addNote(this.userId(), this.courseId(), this.state(), text, this.siteId, draft);
    };

    protected getDraft(elementId: string) {
        return {
            contextLevel: 'course',
            contextInstanceId: this.courseId(),
            elementId,
            extraParams: { user: this.userId() },
        };
    }

    protected async close(isSent: boolean): Promise<void> {
        await this.modal.dismiss({ type: this.state(), sent: true });
        const kept = this.underWay.tell('core.datastoredoffline', AddonNotesSyncProvider.COMPONENT);
        this.domUtils.showToast(isSent ? 'addon.notes.eventnotecreated' : kept, true, 3000);
    }

    protected closeModal(): void {
        void this.modal.dismiss({ type: this.state() });
    }
}
