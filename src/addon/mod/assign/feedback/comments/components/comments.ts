import { ChangeDetectionStrategy, Component, computed, effect, inject, signal, untracked, viewChild } from '@angular/core';
import { FormControl } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreEditorComponentsModule, CoreEditorRichTextEditorComponent } from '@core/editor/components/components.module';
import { CoreModalRef } from '@navigation/modals';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { isOnlyShown, markOnlyShown, readOriginal } from '@providers/sites/read-original';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonModAssignFeedbackPluginComponentBase } from '../../../classes/feedback-plugin-component';
import { AddonModAssignPluginContentsComponent } from '../../../components/plugin-contents/plugin-contents';
import { AddonModAssignProvider } from '../../../providers/assign';
import { AddonModAssignFeedbackDelegate } from '../../../providers/feedback-delegate';
import type { AddonModAssignPlugin, AddonModAssignSubmissionStatus } from '../../../providers/records';
import { getStudentKey, isBlindMarking } from '../../../providers/statuses';
import { AddonModAssignFeedbackCommentsHandler } from '../providers/handler';

/** The comment that goes with a grade, to be read or written. */
@Component({
    selector: 'addon-mod-assign-feedback-comments',
    template: `
        @if (edit()) {
            @if (control(); as control) {
                <core-rich-text-editor
                    [control]="control"
                    [placeholder]="plugin().name"
                    name="assignfeedbackcomments_editor"
                    [component]="component"
                    [componentId]="assign().cmid"
                    [autoSave]="true"
                    contextLevel="module"
                    [contextInstanceId]="assign().cmid"
                    elementId="assignfeedbackcomments_editor"
                    [draftExtraParams]="{ userid: studentKey(), action: 'grade' }"
                />
            }
        } @else if (loaded() && (hasText() || canEdit())) {
            <addon-mod-assign-plugin-contents
                [assign]="assign()"
                [name]="plugin().name"
                [text]="text()"
                [isOwnWriting]="isOwnWriting()"
            >
                @if (!isSent()) {
                    <p class="addon-mod-assign-not-sent core-quiet">
                        <core-icon [name]="isGiven() ? 'time-outline' : 'create-outline'" />
                        {{
                            (isGiven()
                                ? ('core.notsent' | coreUnsent: component : assign().id)
                                : 'addon.mod_assign.commentnotgiven'
                            ) | translate
                        }}
                    </p>
                }
                @if (canEdit()) {
                    <ion-button fill="outline" (click)="editComment()">
                        <core-icon slot="start" name="create-outline" />
                        {{ (hasText() ? 'core.edit' : 'core.add') | translate }}
                    </ion-button>
                }
            </addon-mod-assign-plugin-contents>
        }
    `,
    styles: `
        .addon-mod-assign-not-sent {
            display: flex;
            gap: var(--core-space-2);
            align-items: center;
            margin: var(--core-space-2) 0;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModAssignPluginContentsComponent,
        CoreEditorComponentsModule,
        CoreIconComponent,
        CoreUnsentPipe,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModAssignFeedbackCommentsComponent extends AddonModAssignFeedbackPluginComponentBase {
    protected readonly component = AddonModAssignProvider.COMPONENT;
    protected readonly studentKey = computed(() => getStudentKey(this.assign(), this.userId()));
    protected readonly text = signal('');
    protected readonly hasText = computed(() => !this.textUtils.htmlIsBlank(this.text()));
    /** Whether it is shown as it was written here, rather than as the site tells it. */
    protected readonly isOwnWriting = signal(false);
    /** Whether the site has what is shown. */
    protected readonly isSent = signal(true);
    /** Whether it was given with a grade, so that it arrives by itself. */
    protected readonly isGiven = signal(true);
    protected readonly loaded = signal(false);
    /** What the editor changes. */
    protected readonly control = signal<FormControl<string | null> | undefined>(undefined);

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly delegate = inject(AddonModAssignFeedbackDelegate);
    private readonly handler = inject(AddonModAssignFeedbackCommentsHandler);
    private readonly modal = inject(CoreModalRef, { optional: true });
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly editor = viewChild(CoreEditorRichTextEditorComponent);

    constructor() {
        super();
        effect(() => {
            const editor = this.editor();
            // Once: what the editor does later must not take the keyboard from another field.
            void this.modal?.entered.then(() => editor?.focus());
        });
        effect(() => {
            this.handler.written();
            this.plugin();
            untracked(() => void this.load());
        });
    }

    protected async editComment(): Promise<void> {
        const [assign, userId, studentKey] = [this.assign(), this.userId(), this.studentKey()];
        let begun: Awaited<ReturnType<typeof this.begin>>;
        const read = async (): Promise<AddonModAssignPlugin> => (begun = await this.begin()).plugin;
        await this.editFeedback(read, async (inputData) => {
            const { draft, ground, plugin } = begun;
            // Who changes nothing leaves the comment to the site.
            if (await this.handler.hasDataChanged(assign, undefined, plugin, inputData, userId, draft)) {
                const text = AddonModAssignFeedbackCommentsHandler.getTextFromInputData(this.textUtils, plugin, inputData)!;
                await this.delegate.saveFeedbackDraft(assign.id, studentKey, plugin, { text, format: 1, ...ground });
            }
        });
    }

    /** The plug-in with the comment that the form begins with, and what that is from. */
    private async begin() {
        const plugin = this.plugin();
        const draft = await this.delegate.getPluginDraftData(this.assign().id, this.studentKey(), plugin);
        const workDate = draft?.workDate ?? this.submission()?.timemodified ?? 0;
        const { original, ...ground } = draft
            ? { original: plugin, gradedDate: draft.gradedDate, shown: draft.shown }
            : await this.readOriginal();

        return { plugin: original, draft, ground: { ...ground, workDate } };
    }

    /** The plug-in with its comment as people wrote it: in all languages, and without what filters add. With it, what it is from. */
    private async readOriginal() {
        const { id, cmid } = this.assign();
        const who = { userId: this.userId(), isBlind: isBlindMarking(this.assign()), cmId: cmid, siteId: this.siteId };
        const find = ({ feedback }: AddonModAssignSubmissionStatus) =>
            feedback?.plugins?.find(({ type }) => type === this.plugin().type);
        const read = (readingStrategy: CoreSitesReadingStrategy) =>
            this.assignments.getSubmissionStatus(id, { ...who, readingStrategy });
        let status: AddonModAssignSubmissionStatus;
        if (this.hasText()) {
            status = await readOriginal(read, (shown) => find(shown)?.editorfields?.map(({ text }) => text) ?? []);
        } else {
            // Nobody waits for an empty text. Should the site have one after all, that is found when this one is sent.
            status = await read(CoreSitesReadingStrategy.PreferCache);
            markOnlyShown(status);
        }

        const original: AddonModAssignPlugin = { ...this.plugin(), ...find(status), name: this.plugin().name };
        const known = await this.assignments.getKnownGrade(this.assign(), this.userId(), status, { siteId: this.siteId });
        // What was given here is known as it was written, also while the site hides it.
        const isShown = isOnlyShown(status) && (await this.handler.getHidden(this.assign(), this.userId())) === undefined;
        const shown = isShown ? this.assignments.getSubmissionPluginText(original, true) : undefined;

        return { original, gradedDate: known?.gradeddate, shown };
    }

    private async load(): Promise<void> {
        const plugin = this.plugin();
        const text = await this.getText().catch(() => '');
        if (plugin !== this.plugin()) {
            return;
        }
        this.text.set(text);
        if (this.edit() && !this.control()) {
            this.control.set(new FormControl<string | null>(this.text()));
        }
        this.loaded.set(true);
    }

    private async getText(): Promise<string> {
        const draft = await this.delegate.getPluginDraftData(this.assign().id, this.studentKey(), this.plugin());
        this.isGiven.set(!(await this.handler.getUngiven(this.assign().id, this.studentKey())));
        this.isSent.set(!draft);

        const text = draft ? String(draft.text) : await this.handler.getHidden(this.assign(), this.userId());
        this.isOwnWriting.set(text !== undefined);

        return text === undefined ? this.assignments.getSubmissionPluginText(this.plugin()) : this.replacePluginfileUrls(text);
    }

    private replacePluginfileUrls(text: string): string {
        return this.textUtils.replacePluginfileUrls(text, this.plugin().fileareas?.[0]?.files);
    }
}
