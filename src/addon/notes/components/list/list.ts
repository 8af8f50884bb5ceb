import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreRemarkComponent } from '@components/remark/remark';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreUserHeadingComponent } from '@core/user/components/heading/heading';
import { CoreFabDirective } from '@directives/fab';
import { CoreModals } from '@navigation/modals';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWorkUnderWay } from '@providers/sync/under-way';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreFormatTextDirective } from '@directives/format-text';

import { AddonNotesProvider } from '../../providers/notes';
import { AddonNotesSyncProvider } from '../../providers/notes-sync';
import { AddonNotesNote, AddonNotesPublishState } from '../../providers/records';

/** A note, and its text as HTML. Its `content` stays as it is, since that tells notes apart which wait to be sent. */
type ShownNote = AddonNotesNote & { text: string };

/** The notes of a course, or those about one user there. */
@Component({
    selector: 'addon-notes-list',
    templateUrl: './list.html',
    styles: `
        :host {
            display: contents;
        }

        .addon-notes-bar {
            display: flex;
            align-items: center;
            justify-content: space-between;
            padding: 0 var(--core-space-4);
        }

        ion-select {
            width: auto;
            min-height: var(--core-target);
            font-weight: 600;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreEmptyBoxComponent,
        CoreFabDirective,
        CoreIconComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        CoreRefusedWorkComponent,
        CoreRemarkComponent,
        CoreUserHeadingComponent,
        IonButton,
        IonContent,
        IonFab,
        IonFabButton,
        IonSelect,
        IonSelectOption,
        TranslatePipe,
    ],
})
export class AddonNotesListComponent implements OnInit {
    readonly courseId = input.required({ transform: Number });
    /** Whom the notes are about; everybody in the course when absent. */
    readonly userId = input<number>();

    readonly type = signal<AddonNotesPublishState>('course');
    readonly notes = signal<ShownNote[]>([]);
    readonly notesLoaded = signal(false);
    protected readonly showDelete = signal(false);
    protected readonly canDeleteNotes = computed(() => this.notes().some((note) => this.mayDelete(note)));
    private readonly mayWrite = signal(false);
    protected readonly canAdd = computed(() => !!this.userId() && this.mayWrite());

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly modals = inject(CoreModals);
    private readonly provider = inject(AddonNotesProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchNotes(false));
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonNotesSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly siteId = this.sites.getCurrentSiteId();
    private readonly currentUserId = this.sites.getCurrentSiteUserId();
    /** Changes with each load, so that answers for another type are dropped. */
    private loadNumber = 0;

    async ngOnInit(): Promise<void> {
        this.screen.on(
            AddonNotesSyncProvider.AUTO_SYNCED,
            ({ courseId }) => Number(courseId) === this.courseId() && void this.fetchNotes(false),
            this.siteId,
        );
        void this.provider
            .isPluginAddNoteEnabledForCourse(this.courseId(), this.siteId)
            .then((mayWrite) => this.mayWrite.set(mayWrite));
        await this.fetchNotes(true);
        this.logView();
    }

    /** @param sync Whether to send first what waits. */
    @CoreReads()
    async fetchNotes(sync: boolean, showErrors = false): Promise<void> {
        const loadNumber = ++this.loadNumber;
        if (sync) {
            await this.syncNotes(showErrors);
        }
        try {
            const answer = await this.provider.getNotes(this.courseId(), this.userId(), false, false, this.siteId);
            const notes = answer[`${this.type()}notes`] ?? [];
            await this.provider.setOfflineDeletedNotes(notes, this.courseId(), this.siteId);
            if (!this.userId()) {
                await this.provider.getNotesUserData(notes, this.courseId());
            }
            if (loadNumber === this.loadNumber) {
                this.notes.set(notes.map((note) => ({ ...note, text: this.textUtils.formatHtmlLines(this.toHtml(note)) })));
                this.screen.loadError.set('');
            }
        } catch (error) {
            if (loadNumber === this.loadNumber) {
                this.notes.set([]);
                this.screen.showLoadError(error, 'core.errorloadingcontent');
            }
        }
        if (loadNumber === this.loadNumber) {
            this.notesLoaded.set(true);
        }
    }

    async refreshNotes(showErrors: boolean): Promise<void> {
        await this.utils.ignoreErrors(this.provider.invalidateNotes(this.courseId(), this.userId(), this.siteId));
        await this.fetchNotes(true, showErrors);
    }

    protected async changeType(type: AddonNotesPublishState): Promise<void> {
        if (type !== this.type()) {
            this.type.set(type);
            this.notesLoaded.set(false);
            this.showDelete.set(false);
            await this.fetchNotes(true);
            this.logView();
        }
    }

    protected async addNote(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        const params = { userId: this.userId()!, courseId: this.courseId(), type: this.type() };
        const result = await this.modals.open('AddonNotesAddPage', params);
        if (result?.sent) {
            this.notesLoaded.update((isLoaded) => isLoaded && result.type === this.type());
            this.type.set(result.type);
            await this.refreshNotes(false);
        } else if (result) {
            await this.changeType(result.type);
        }
    }

    protected async deleteNote(event: Event, note: ShownNote): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        try {
            await this.domUtils.showDeleteConfirm('addon.notes.deleteconfirm');
            const isDone = await this.provider.deleteNote(note, this.courseId(), this.siteId);
            this.showDelete.set(false);
            await this.refreshNotes(false);
            const isKept = !isDone && !note.offline;
            const kept = this.underWay.tell('core.datastoredoffline', AddonNotesSyncProvider.COMPONENT);
            this.domUtils.showToast(isKept ? kept : 'addon.notes.eventnotedeleted', true, 3000);
        } catch (error) {
            this.screen.showError(error, 'addon.notes.deletefailed');
        }
    }

    /** Personal notes are their author's alone. */
    protected mayDelete({ offline, usermodified }: AddonNotesNote): boolean {
        return this.type() !== 'personal' || !!offline || Number(usermodified) === this.currentUserId;
    }

    /** Some sites hand all of a note over with entities, its tags too. In others, an entity is a sign that somebody typed. */
    private toHtml({ content, offline }: AddonNotesNote): string {
        if (offline) {
            return this.textUtils.escapeHTML(content);
        }
        const decoded = this.textUtils.decodeHTMLEntities(content);

        return !this.textUtils.hasHTMLTags(content) && /<\/[a-z]\w*>|<br ?\/?>/i.test(decoded) ? decoded : content;
    }

    private async syncNotes(showErrors: boolean): Promise<void> {
        try {
            await this.sync.syncNotes(this.courseId(), this.siteId);
        } catch (error) {
            if (showErrors) {
                this.screen.showError(error, 'core.errorsync');
            }
        }
    }

    private logView(): void {
        void this.utils.ignoreErrors(this.provider.logView(this.courseId(), this.userId(), this.siteId));
    }
}
