import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CorePageComponent } from '@components/page/page';
import { CoreCourseActivityForm } from '@core/activity/classes/activity-form';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import { CoreNamePipe } from '@pipes/name';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { NEWEST_FIRST } from '../../providers/browse-modes';
import { AddonModGlossaryProvider } from '../../providers/glossary';
import { AddonModGlossaryOfflineProvider, AddonModGlossaryWaitingEntry } from '../../providers/glossary-offline';
import { AddonModGlossarySyncProvider } from '../../providers/glossary-sync';
import type { AddonModGlossaryCategory, AddonModGlossaryGlossary } from '../../providers/records';

/** The form for a new entry, or for one that waits to be sent. */
@Component({
    selector: 'page-addon-mod-glossary-edit',
    templateUrl: './edit.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreAttachmentsComponent,
        CoreEditorComponentsModule,
        CoreIconComponent,
        CoreMarkRequiredComponent,
        CorePageComponent,
        IonButton,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonModGlossaryEditPage implements OnInit {
    readonly courseId = input.required({ transform: Number });
    readonly cmId = input.required({ transform: Number });
    /** The waiting entry that is changed; nothing for a new one. */
    readonly entry = input<AddonModGlossaryWaitingEntry>();

    private readonly app = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
    private readonly glossaries = inject(AddonModGlossaryProvider);
    private readonly offline = inject(AddonModGlossaryOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModGlossarySyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly component = AddonModGlossaryProvider.COMPONENT;
    /** Beside a list, another such form may be open behind this one. */
    protected readonly id = `addon-mod-glossary-edit-${this.utils.getUniqueId('AddonModGlossaryEdit')}`;
    protected readonly glossary = signal<AddonModGlossaryGlossary | undefined>(undefined);
    /** If not, the form is there all the same, with what was begun in it. */
    protected readonly canAdd = computed(() => !!this.glossary() && this.glossaries.canAddEntries(this.glossary()!));
    protected readonly categories = signal<AddonModGlossaryCategory[]>([]);
    /** Tells drafts of a new entry from those of one that waits. */
    protected readonly draftParams = computed(() => ({ entry: this.entry()?.timecreated ?? 0 }));
    protected readonly form = new FormGroup({
        concept: new FormControl('', { nonNullable: true }),
        definition: new FormControl<string | null>(''),
        aliases: new FormControl('', { nonNullable: true }),
        categories: new FormControl<number[]>([], { nonNullable: true }),
        usedynalink: new FormControl(false, { nonNullable: true }),
        casesensitive: new FormControl(false, { nonNullable: true }),
        fullmatch: new FormControl(false, { nonNullable: true }),
    });
    protected readonly work = new CoreCourseActivityForm<AddonModGlossaryWaitingEntry>({
        control: this.form,
        element: this.formElement,
        outbox: this.sync.outbox,
        outboxFiles: this.offline.files,
        choices: {
            names: ['categories', 'usedynalink', 'casesensitive', 'fullmatch'],
            getDraft: () => ({
                contextLevel: 'module',
                contextInstanceId: this.cmId(),
                extraParams: this.draftParams(),
            }),
        },
    });

    ngOnInit(): Promise<void> {
        return this.work.open(this.entry(), async (entry) => {
            const options = { cmId: this.cmId(), siteId: this.work.siteId };
            const glossary = await this.glossaries.records.get(this.courseId(), this.cmId(), options);
            this.glossary.set(glossary);
            // Without them an entry can still be written.
            this.categories.set(await this.glossaries.getAllCategories(glossary.id, options).catch(() => []));
            if (entry) {
                this.form.patchValue({ concept: entry.concept, definition: entry.definition, ...entry.options });
            }
        });
    }

    protected toggleCategory(id: number): void {
        const control = this.form.controls.categories;
        control.setValue(control.value.includes(id) ? control.value.filter((other) => other !== id) : [...control.value, id]);
    }

    protected async send(): Promise<void> {
        await this.work.allBack();
        const { concept, definition, aliases, categories, usedynalink, casesensitive, fullmatch } = this.form.getRawValue();
        if (!concept.trim() || !definition?.trim()) {
            void this.domUtils.showErrorModal('addon.mod_glossary.fillfields', true);

            return;
        }
        const glossary = this.glossary()!;
        const entry = {
            glossaryid: glossary.id,
            userid: (await this.sites.getSite(this.work.siteId)).getUserId(),
            timecreated: this.entry()?.timecreated ?? Date.now(),
            concept,
            definition: this.textUtils.formatHtmlLines(definition),
            options: {
                // Not every keyboard has the comma that sites know.
                aliases: aliases.replace(/[،，、]/g, ','),
                categories,
                ...(Number(glossary.usedynalink) && { usedynalink, ...(usedynalink && { casesensitive, fullmatch }) }),
            },
        };
        if (
            !Number(glossary.allowduplicatedentries) &&
            ((await this.offline.isConceptUsed(glossary.id, concept, entry.timecreated, this.work.siteId)) ||
                (await this.glossaries.isConceptStored(glossary.id, concept, this.work.siteId))) &&
            !(await this.isSiteThere(glossary.id))
        ) {
            void this.domUtils.showErrorModal('addon.mod_glossary.errconceptalreadyexists', true);

            return;
        }
        await this.work.send(entry, {
            module: { id: this.cmId(), modname: 'glossary' },
            courseId: this.courseId(),
            errorMessage: 'addon.mod_glossary.cannoteditentry',
            announce: () => {
                const data = { glossaryId: entry.glossaryid };
                this.events.trigger(AddonModGlossaryProvider.ADD_ENTRY_EVENT, data, this.work.siteId);
            },
        });
    }

    /** Whether the site can be asked. Then it says itself what it does not take. */
    private async isSiteThere(glossaryId: number): Promise<boolean> {
        if (!this.app.isOnline()) {
            return false;
        }
        const options = { siteId: this.work.siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const loading = this.domUtils.showModalLoading('core.sending', true);
        try {
            await loading.orCancel(this.glossaries.getEntries(glossaryId, NEWEST_FIRST, 0, options));

            return true;
        } catch (error) {
            return this.utils.isWebServiceError(error);
        } finally {
            void loading.dismiss();
        }
    }
}
