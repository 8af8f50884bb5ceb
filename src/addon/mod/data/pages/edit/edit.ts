import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    inject,
    Injector,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CorePageComponent } from '@components/page/page';
import { CoreCourseActivityForm } from '@core/activity/classes/activity-form';
import { CoreGroupChoiceComponent } from '@core/activity/components/group-choice/group-choice';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreEditorAsideComponent } from '@core/editor/components/aside/aside';
import { CHOICES_ID } from '@core/editor/providers/editor-offline';
import { CoreAttachment, CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSite } from '@providers/site';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { fillForm } from '../../classes/edit-form';
import { AddonModDataEntryDraft } from '../../classes/entry-draft';
import type { AddonModDataEntryTemplate } from '../../classes/entry-template';
import { isRequired } from '../../classes/field-handler';
import { AddonModDataTemplateComponent } from '../../components/template/template';
import { AddonModDataFieldsError, AddonModDataProvider } from '../../providers/data';
import { AddonModDataHelperProvider } from '../../providers/data-helper';
import {
    AddonModDataOfflineAction,
    AddonModDataOfflineProvider,
    readSubfields,
    writeSubfields,
} from '../../providers/data-offline';
import { AddonModDataSyncProvider } from '../../providers/data-sync';
import { AddonModDataFieldsDelegate } from '../../providers/fields-delegate';
import type {
    AddonModDataDatabase,
    AddonModDataEntry,
    AddonModDataField,
    AddonModDataFieldNotification,
    AddonModDataSubfieldValue,
} from '../../providers/records';
import { AddonModDataTemplates, getMarker } from '../../providers/templates';

/** The form in which an entry of a database is written, as the teacher designed it. */
@Component({
    selector: 'page-addon-mod-data-edit',
    templateUrl: './edit.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModDataTemplateComponent,
        CoreEditorAsideComponent,
        CoreGroupChoiceComponent,
        CorePageComponent,
        IonButton,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonModDataEditPage implements OnInit {
    readonly cmId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });
    /** Negative for one that waits to be sent; nothing for a new one. */
    readonly entryId = input<number>();
    /** The group of a new entry. */
    readonly group = input<number>();

    private readonly app = inject(CoreAppProvider);
    private readonly databases = inject(AddonModDataProvider);
    private readonly delegate = inject(AddonModDataFieldsDelegate);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModDataHelperProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly offline = inject(AddonModDataOfflineProvider);
    private readonly sync = inject(AddonModDataSyncProvider);
    private readonly templates = inject(AddonModDataTemplates);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderProvider);

    protected readonly database = signal<AddonModDataDatabase | undefined>(undefined);
    protected readonly template = signal<AddonModDataEntryTemplate<object> | undefined>(undefined);
    /** The one that all fields belong to. */
    protected readonly entries = [{}];
    protected readonly errors = signal<AddonModDataFieldNotification[]>([]);
    protected readonly groupInfo = signal<CoreGroupInfo | undefined>(undefined);
    protected readonly form = new FormGroup({ group: new FormControl(0, { nonNullable: true }) });
    protected readonly groupId = toSignal(this.form.controls.group.valueChanges, { initialValue: 0 });
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
    protected readonly work = new CoreCourseActivityForm<AddonModDataOfflineAction>({
        control: this.form,
        element: this.formElement,
        outbox: {
            edit: (...args) => this.sync.outbox.edit(...args),
            submit: (...args) => this.submit(...args),
        },
        takeCurrent: () => this.takeCurrent(),
        outboxFiles: {
            // They are read with the entry, each for its field.
            read: async () => [],
            store: (row, _files, siteId) => this.storeFiles(row, siteId),
        },
    });

    private readonly injector = inject(Injector);
    private readonly nav = inject(NavController);
    private readonly page = inject(NAV_PAGE);
    /** Those that are sent. */
    private fields: AddonModDataField[] = [];
    private allFields: AddonModDataField[] = [];
    private originalFiles: CoreAttachment[] = [];
    /** With what the form began, by field and subfield, of an entry that the site has. */
    private shown?: Map<string, string | undefined>;
    /** The files that each field had then. */
    private readonly fieldFiles = new Map<number, CoreAttachment[]>();
    private entry?: AddonModDataEntry;
    /** By the id of the field. */
    private readonly files = new Map<number, CoreAttachment[]>();

    protected readonly draft = new AddonModDataEntryDraft(
        this.form,
        () => this.groupInfo()?.groups.map(({ id }) => id) ?? [],
        () => this.isBegun(),
    );

    constructor() {
        this.draft.choices.followDrawn(
            this.formElement,
            () => ({
                contextLevel: 'module',
                contextInstanceId: this.cmId(),
                elementId: CHOICES_ID,
                extraParams: { entry: Number(this.entryId() ?? 0) },
            }),
            () => this.draft.getStart(),
        );
    }

    async ngOnInit(): Promise<void> {
        const entryid = Number(this.entryId() ?? 0);
        const actions = entryid ? await this.offline.actions.getAll({ entryid }, this.work.siteId).catch(() => []) : [];
        const waiting = actions.find(({ action }) => action === 'add' || action === 'edit');
        await this.work.open(waiting, (row) => this.fill(entryid, row));
    }

    /** The form as a whole knows of all files. */
    protected collectFiles(): void {
        this.work.files.splice(0, this.work.files.length, ...[...this.files.values()].flat());
    }

    private isBegun(): boolean {
        return this.form.dirty || this.uploader.areFileListDifferent(this.work.files, this.originalFiles);
    }

    protected setGroup(groupId: number): void {
        this.form.controls.group.setValue(groupId);
        this.form.markAsDirty();
    }

    protected async save(): Promise<void> {
        await this.work.allBack();
        if (!this.isBegun()) {
            await (this.entryId()
                ? this.nav.leave(this.page)
                : this.domUtils.showErrorModal('addon.mod_data.emptyaddform', true));

            return;
        }
        const fields = this.readFields();
        const faults = this.findFaults(fields);
        if (this.showErrors(faults)) {
            if (!this.areShown(faults)) {
                await this.domUtils.showErrorModal(new AddonModDataFieldsError(faults));
            }

            return;
        }
        const { id, dataid } = this.entry ?? { id: 0, dataid: this.database()!.id };
        await this.work.send(
            {
                dataid,
                courseid: this.courseId(),
                groupid: this.form.controls.group.value,
                action: id > 0 ? 'edit' : 'add',
                entryid: id || -Date.now(),
                fields,
                timemodified: Date.now(),
                shown: null,
            },
            {
                module: { id: this.cmId(), modname: 'data' },
                courseId: this.courseId(),
                errorMessage: 'addon.mod_data.cannotsave',
            },
        );
    }

    private async fill(entryId: number, row?: AddonModDataOfflineAction): Promise<void> {
        const { siteId } = this.work;
        // Who comes by a link has no list below that would have brought new fields.
        const options = { cmId: this.cmId(), siteId, updateFrequency: CoreSite.FREQUENCY_USUALLY };
        const database = await this.databases.records.get(this.courseId(), this.cmId(), options);
        const fields = await this.databases.getFields(database.id, options);
        // An old answer would take back what somebody else has corrected.
        const { PreferNetwork } = CoreSitesReadingStrategy;
        const answer = entryId ? await this.helper.fetchEntry(database, fields, entryId, siteId, PreferNetwork) : undefined;
        const entry = answer?.entry;
        const group = entryId > 0 ? entry!.groupid : await this.findGroup(database, entry?.groupid ?? this.group() ?? 0);
        const template = await this.templates.forEdit({
            database,
            fields,
            form: this.form,
            entryId,
            getFiles: (id) => this.files.get(id) ?? [],
            getError: (id) => this.getError(id),
        });

        // What the design leaves out stays as it is, and a new entry does not have it. It is sent again only to sites that look for what
        // they require, and with a row that replaces one that waits.
        this.fields = fields.filter(
            (field) =>
                template.uses(getMarker(field)) ||
                (entry?.contents[field.id]?.content && (isRequired(field) || entry.hasOffline)),
        );
        this.allFields = fields;
        this.files.clear();
        for (const field of this.fields) {
            const handler = this.delegate.getFieldHandler(field);
            // What an entry never had is empty, and not what a new one would begin with.
            const content = entry && (entry.contents[field.id] ?? { fieldid: field.id });
            fillForm(this.form, handler.getFormValues(field, content));
            if (handler.hasFiles) {
                const file = handler.getFile(content);
                this.files.set(field.id, file ? [file] : []);
                this.fieldFiles.set(field.id, file ? [file] : []);
            }
        }
        this.shown = row?.fields.some(({ shown }) => shown !== undefined)
            ? new Map(row.fields.map(({ fieldid, subfield, shown }) => [`${fieldid}#${subfield}`, shown]))
            : !row && answer?.onSite
              ? this.readShown(answer.onSite)
              : undefined;
        this.form.reset({ ...this.form.getRawValue(), group });
        this.draft.begin(!entryId);
        this.collectFiles();
        this.originalFiles = [...this.work.files];
        this.entry = entry;
        this.database.set(database);
        this.template.set(template);
    }

    /** Gives the group in which a new entry may stand: the wanted one, if the user may write there. */
    private async findGroup(database: AddonModDataDatabase, wanted: number): Promise<number> {
        const options = { cmId: this.cmId(), siteId: this.work.siteId };
        const info = await this.groups.getActivityGroupInfo(this.cmId(), true, undefined, this.work.siteId);
        const offered = info.groups.length ? info.groups : [{ id: 0, name: '' }];
        const rights = await Promise.allSettled(
            offered.map(({ id }) => this.databases.getDatabaseAccessInformation(database.id, { groupId: id, ...options })),
        );
        // Without a connection the app knows of those groups only that were looked at.
        const known = rights.find(({ status }) => status === 'fulfilled') ?? rights[0];
        if (known.status === 'rejected') {
            throw known.reason;
        }
        const allowed = offered.filter((_group, index) => {
            const right = rights[index];

            return right.status === 'fulfilled' && right.value.canaddentry;
        });
        if (!allowed.length) {
            throw new CoreError(this.translate.instant('addon.mod_data.noaccess'));
        }
        this.groupInfo.set(info.groups.length ? { ...info, groups: allowed } : undefined);

        return (allowed.find(({ id }) => Number(id) === Number(wanted)) ?? allowed[0]).id;
    }

    /** Whoever saves again after a warning replaces what somebody else has written in the same fields, and only there. */
    private async takeCurrent(): Promise<void> {
        const { siteId } = this.work;
        const { PreferNetwork } = CoreSitesReadingStrategy;
        const id = this.entry?.id ?? 0;
        const answer = await this.helper.fetchEntry(this.database()!, this.allFields, id, siteId, PreferNetwork);
        const current = answer.onSite && this.readShown(answer.onSite);
        for (const { fieldid, subfield, value, shown } of current ? this.readFields() : []) {
            const key = `${fieldid}#${subfield}`;
            if (value !== shown) {
                this.shown?.set(key, current!.get(key));
            }
        }
    }

    /** What the site had, as it would be sent. */
    private readShown({ contents }: AddonModDataEntry): Map<string, string | undefined> {
        const values = this.fields.flatMap((field) => this.delegate.readStored(field, contents[field.id]));

        return new Map(values.map(({ fieldid, subfield, value }) => [`${fieldid}#${subfield}`, value]));
    }

    private readFields(): AddonModDataSubfieldValue[] {
        const values = this.form.getRawValue();

        return this.fields.flatMap((field) =>
            writeSubfields(
                field.id,
                this.delegate.getFieldHandler(field).getFieldEditData(field, values, this.entry?.contents[field.id]),
            ).map((entry) => ({ ...entry, shown: this.shown?.get(`${entry.fieldid}#${entry.subfield}`) })),
        );
    }

    /**
     * What the site would refuse. Whether it wants what the form does not show is for the site to say, unless there is no connection:
     * nobody would learn of it in time.
     */
    private findFaults(values: AddonModDataSubfieldValue[]): AddonModDataFieldNotification[] {
        return this.allFields
            .filter((field) => this.template()!.uses(getMarker(field)) || !this.app.isOnline())
            .flatMap((field) => {
                const file = { online: [], offline: this.files.get(field.id)?.length ?? 0 };
                const subfields = { file, ...readSubfields(values, field.id) };
                const key = this.delegate.getFieldHandler(field).getFieldsNotifications(field, subfields);

                return key ? [{ fieldname: field.name, notification: this.translate.instant(key) as string }] : [];
            });
    }

    /** Puts the files into the folder of the entry, each into that of its field, and notes in its values which there are. */
    private async storeFiles(row: Omit<AddonModDataOfflineAction, 'files'>, siteId: string): Promise<AddonModDataOfflineAction> {
        const stored = await Promise.all(
            [...this.files].map(async ([fieldId, files]) => {
                const folder = this.offline.getEntryFieldFolder(row.dataid, row.entryid, fieldId, siteId);

                const values = writeSubfields(fieldId, { file: await this.uploader.storeFilesToUpload(folder, files) });
                const hasChanged = this.uploader.areFileListDifferent(files, this.fieldFiles.get(fieldId));

                return values.map((entry) => ({
                    ...entry,
                    shown: this.shown && (this.shown.get(`${fieldId}#file`) ?? (hasChanged ? '' : entry.value)),
                }));
            }),
        );

        return { ...row, fields: [...row.fields, ...stored.flat()] };
    }

    private async submit(
        ...args: Parameters<AddonModDataSyncProvider['outbox']['submit']>
    ): ReturnType<AddonModDataSyncProvider['outbox']['submit']> {
        const [{ dataid: dataId, entryid: entryId }] = args;
        try {
            const result = await this.sync.outbox.submit(...args);
            this.events.trigger(AddonModDataProvider.ENTRY_CHANGED, { dataId, entryId }, this.work.siteId);

            return result;
        } catch (error) {
            if (error instanceof AddonModDataFieldsError) {
                this.showErrors(error.notifications);
                error.isTreated = this.areShown(error.notifications);
            }
            throw error;
        }
    }

    /** Whether each stands beside its field. */
    private areShown(errors: AddonModDataFieldNotification[]): boolean {
        const shown = this.fields.filter(
            (field) => this.template()!.uses(getMarker(field)) && this.delegate.getFieldHandler(field).getComponent,
        );

        return errors.every(({ fieldname }) => shown.some(({ name }) => name === fieldname));
    }

    private getError(fieldId: number): string | undefined {
        const field = this.fields.find(({ id }) => id === fieldId);

        return this.errors().find(({ fieldname }) => fieldname === field?.name)?.notification;
    }

    /** Gives whether there are any. */
    private showErrors(errors: AddonModDataFieldNotification[]): boolean {
        this.errors.set(errors);
        if (errors.length) {
            afterNextRender(() => this.host.querySelector('.core-input-error')?.scrollIntoView({ block: 'center' }), {
                injector: this.injector,
            });
        }

        return errors.length > 0;
    }
}
