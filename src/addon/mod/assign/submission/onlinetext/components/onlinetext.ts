import { ChangeDetectionStrategy, Component, computed, DestroyRef, effect, inject, signal, untracked } from '@angular/core';
import { FormControl } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonModAssignSubmissionPluginComponent } from '../../../classes/submission-plugin-component';
import { AddonModAssignPluginContentsComponent } from '../../../components/plugin-contents/plugin-contents';
import { AddonModAssignProvider } from '../../../providers/assign';
import type { AddonModAssignPlugin } from '../../../providers/records';
import { AddonModAssignWaitingData } from '../../../providers/waiting-data';
import { getWordLimit } from '../word-limit';

/** Counting a long text is slow, so it waits for a pause in typing. Milliseconds. */
const WORD_COUNT_DELAY = 1500;

/** The text of a submission, to be read or written. */
@Component({
    selector: 'addon-mod-assign-submission-online-text',
    template: `
        @if (edit()) {
            @if (control(); as control) {
                <div class="core-field">
                    <span class="core-field-label">{{ plugin().name }}</span>
                    @if (wordLimit() !== undefined) {
                        <p class="core-field-hint" [class.addon-mod-assign-too-long]="isTooLong()">
                            {{
                                'addon.mod_assign_submission_onlinetext.wordsoflimit'
                                    | translate: { $a: { count: words(), limit: wordLimit() } }
                            }}
                        </p>
                    }
                    <core-rich-text-editor
                        [control]="control"
                        [placeholder]="plugin().name"
                        name="onlinetext_editor_text"
                        [component]="component"
                        [componentId]="assign().cmid"
                        [autoSave]="true"
                        contextLevel="module"
                        [contextInstanceId]="assign().cmid"
                        elementId="onlinetext_editor"
                        [draftExtraParams]="{ userid: currentUserId, action: 'editsubmission' }"
                        (contentChanged)="onChange($event)"
                    />
                </div>
            } @else {
                <core-loading [hideUntil]="false" />
            }
        } @else if (hasText()) {
            <addon-mod-assign-plugin-contents
                [assign]="assign()"
                [name]="plugin().name"
                [note]="words() ? ('core.numwords' | translate: { $a: words() }) : ''"
                [text]="text()"
                [isOwnWriting]="isWaiting()"
            />
        }
    `,
    styles: `
        .addon-mod-assign-too-long {
            color: var(--ion-color-danger);
            font-weight: 600;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModAssignPluginContentsComponent, CoreEditorComponentsModule, CoreLoadingComponent, TranslatePipe],
})
export class AddonModAssignSubmissionOnlineTextComponent extends AddonModAssignSubmissionPluginComponent {
    protected readonly component = AddonModAssignProvider.COMPONENT;
    protected readonly currentUserId = inject(CoreSitesProvider).getCurrentSiteUserId();
    protected readonly text = signal('');
    protected readonly hasText = computed(() => !this.textUtils.htmlIsBlank(this.text()));
    /** Whether the text is on this device and not on the site. */
    protected readonly isWaiting = signal(false);
    protected readonly wordLimit = computed(() => getWordLimit(this.configs()));
    protected readonly words = signal(0);
    protected readonly isTooLong = computed(() => this.words() > (this.wordLimit() ?? Infinity));
    /** What the editor changes, once the text is known. */
    protected readonly control = signal<FormControl<string | null> | undefined>(undefined);

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly waiting = inject(AddonModAssignWaitingData);
    private wordCountTimeout?: ReturnType<typeof setTimeout>;

    constructor() {
        super();
        inject(DestroyRef).onDestroy(() => clearTimeout(this.wordCountTimeout));
        effect(() => {
            const plugin = this.plugin();
            untracked(() => void this.load(plugin));
        });
    }

    private async load(plugin: AddonModAssignPlugin): Promise<void> {
        const data = await this.waiting.read(this.assign(), this.submission());
        if (plugin !== this.plugin() || this.control()) {
            return;
        }
        const waiting = data.onlinetext_editor as { text: string } | undefined;
        const text = waiting
            ? this.textUtils.replacePluginfileUrls(waiting.text, plugin.fileareas?.[0]?.files)
            : this.assignments.getSubmissionPluginText(plugin);
        this.isWaiting.set(!!waiting);
        this.text.set(text);
        this.countWords(text);
        if (this.edit()) {
            this.control.set(new FormControl<string | null>(text));
        }
    }

    protected onChange(text: string | null): void {
        clearTimeout(this.wordCountTimeout);
        this.wordCountTimeout = setTimeout(() => this.countWords(text), WORD_COUNT_DELAY);
    }

    private countWords(text: string | null): void {
        if (this.wordLimit() !== undefined) {
            this.words.set(this.textUtils.countWords(text));
        }
    }
}
