import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePageContent } from '@navigation/page-content';
import { CoreError } from '@classes/error';
import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { ACTIVITY_WRITTEN_EVENT } from '@core/activity/providers/activity-sender';
import { CoreCommentsCommentsComponent } from '@core/comments/components/comments/comments';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreRatingAggregateComponent } from '@core/rating/components/aggregate/aggregate';
import { CoreRatingRateComponent } from '@core/rating/components/rate/rate';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModDataTemplateComponent } from '../../components/template/template';
import { AddonModDataProvider } from '../../providers/data';
import { AddonModDataHelperProvider } from '../../providers/data-helper';
import { AddonModDataSyncProvider } from '../../providers/data-sync';
import type { AddonModDataDatabase, AddonModDataEntry, AddonModDataField } from '../../providers/records';
import { AddonModDataTemplates } from '../../providers/templates';

/** Where an entry stands in the list of its group. Those that wait to be sent come before 0. */
interface Neighbours {
    entryId: number;
    offset: number;
    previous?: number;
    next?: number;
}

/** One entry of a database, and the way to those beside it. */
@Component({
    selector: 'page-addon-mod-data-entry',
    templateUrl: './entry.html',
    styleUrl: './entry.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModDataTemplateComponent,
        CoreCommentsCommentsComponent,
        CoreIconComponent,
        CorePageComponent,
        CoreRatingAggregateComponent,
        CoreRatingRateComponent,
        CoreRefusedWorkComponent,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModDataEntryPage implements OnInit {
    readonly cmId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });
    /** Negative for one that waits to be sent. */
    readonly entryId = input<number>();
    /** The group in whose list its neighbours stand. */
    readonly group = input<number>();
    /** Its place in that list; without one it has no neighbours. With neither, the first one is shown. */
    readonly offset = input<number>();

    private readonly comments = inject(CoreCommentsProvider);
    private readonly databases = inject(AddonModDataProvider);
    private readonly helper = inject(AddonModDataHelperProvider);
    private readonly nav = inject(NavController);
    private readonly page = inject(NAV_PAGE);
    private readonly screen = new CoreScreen();
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly sync = inject(AddonModDataSyncProvider);
    private readonly templates = inject(AddonModDataTemplates);

    protected readonly component = AddonModDataProvider.COMPONENT;
    protected readonly content = new CorePageContent(
        () => this.read(),
        'core.course.errorgetmodule',
        () => this.invalidate(),
    );
    protected readonly previous = computed(() => this.content.value()?.place.previous);
    protected readonly next = computed(() => this.content.value()?.place.next);
    protected readonly isStepping = signal(false);
    protected readonly entries = computed(() => [this.content.value()!.entry]);
    /** A template may have its own place for them. */
    protected readonly showsComments = computed(() => {
        const { database, entry, template } = this.content.value()!;

        return !!database.comments && entry.id > 0 && !template.uses('##comments##');
    });

    /** What is shown, or is to be shown next. */
    private current: { entryId?: number; offset?: number } = {};
    private database?: AddonModDataDatabase;
    private templateOf?: { source: string; template: Awaited<ReturnType<AddonModDataTemplates['forEntries']>> };

    async ngOnInit(): Promise<void> {
        this.current = { entryId: this.entryId() || undefined, offset: this.offset() };
        this.screen.on(
            AddonModDataProvider.ENTRY_CHANGED,
            ({ dataId, entryId, deleted }) => {
                if (Number(dataId) === this.database?.id && Number(entryId) === this.current.entryId) {
                    void (deleted ? this.nav.leave(this.page) : this.content.load());
                }
            },
            this.siteId,
        );
        this.screen.on(
            AddonModDataSyncProvider.AUTO_SYNCED,
            ({ entryId, offlineEntryId = entryId, deleted, warnings }) => {
                if (entryId && [entryId, offlineEntryId].includes(this.current.entryId)) {
                    // What the site refused to delete is still there, and what it refused to take is nowhere.
                    const isGone = deleted ? !warnings.length : entryId < 0;
                    void (isGone ? this.nav.leave(this.page) : this.content.load());
                }
            },
            this.siteId,
        );
        this.screen.on(
            ACTIVITY_WRITTEN_EVENT,
            ({ cmId }) => Number(cmId) === this.cmId() && void this.content.load(),
            this.siteId,
        );
        await this.content.load();
        if (this.database) {
            await this.databases.logView(this.database.id, this.database.name, this.siteId).catch(() => undefined);
        }
    }

    protected async step(offset: number): Promise<void> {
        const before = this.current;
        this.isStepping.set(true);
        this.current = { offset };
        await this.content.load();
        if (!this.current.entryId) {
            // It did not come.
            this.current = before;
        }
        this.isStepping.set(false);
    }

    private async read() {
        const target = this.current;
        const options = { cmId: this.cmId(), siteId: this.siteId };
        const database = await this.databases.records.get(this.courseId(), this.cmId(), options);
        this.database = database;
        const [fields, access] = await Promise.all([
            this.databases.getFields(database.id, options),
            this.databases.getDatabaseAccessInformation(database.id, { groupId: this.group(), ...options }),
        ]);
        const place = await this.findPlace(database, fields, target);
        const { entry, ratinginfo } = await this.helper.fetchEntry(database, fields, place.entryId, this.siteId);
        const source = JSON.stringify([database, fields, access.canapprove]);
        if (source !== this.templateOf?.source) {
            const context = { database, fields, access, courseId: this.courseId() };
            this.templateOf = { source, template: await this.templates.forEntries('show', context) };
        }
        if (target === this.current) {
            // The user has not gone on meanwhile.
            this.current = { entryId: entry.id, offset: place.offset };
        }

        return { database, entry, ratinginfo, place, template: this.templateOf.template };
    }

    /** The list may have changed since its entry was opened, so that stands at another place now, or in it no more. */
    private async findPlace(
        database: AddonModDataDatabase,
        fields: AddonModDataField[],
        { entryId: known, offset }: AddonModDataEntryPage['current'],
    ): Promise<Partial<Neighbours> & { entryId: number }> {
        const entryId = known && known < 0 ? (this.sync.getNewId(database.id, known, this.siteId) ?? known) : known;
        if (entryId && offset === undefined) {
            return { entryId };
        }
        const page = Math.max(0, Math.floor((offset ?? 0) / AddonModDataProvider.PER_PAGE));
        for (const nearby of entryId ? [page, page + 1, page - 1].filter((number) => number >= 0) : [page]) {
            const found = await this.findOnPage(database, fields, nearby, entryId, offset).catch((error: unknown) => {
                if (!entryId) {
                    throw error;
                }
            });
            if (found) {
                return found;
            }
        }
        if (!entryId) {
            throw new CoreError();
        }

        return { entryId, offset };
    }

    private async findOnPage(
        database: AddonModDataDatabase,
        fields: AddonModDataField[],
        page: number,
        entryId?: number,
        wanted?: number,
    ): Promise<Neighbours | undefined> {
        const { entries, totalcount, offlineCount } = await this.helper.fetchEntries(database, fields, {
            groupId: this.group(),
            page,
            cmId: this.cmId(),
            siteId: this.siteId,
        });
        const start = page * AddonModDataProvider.PER_PAGE - offlineCount;
        const index = entryId ? entries.findIndex(({ id }) => id === entryId) : wanted === undefined ? 0 : wanted - start;
        const entry: AddonModDataEntry | undefined = entries[index];
        const offset = start + index;

        return (
            entry && {
                entryId: entry.id,
                offset,
                previous: page || index ? offset - 1 : undefined,
                next: index < entries.length - 1 || offset + 1 < totalcount ? offset + 1 : undefined,
            }
        );
    }

    private async invalidate(): Promise<void> {
        const { entryId } = this.current;
        await this.databases.records.invalidate(this.courseId(), this.siteId);
        if (this.database) {
            await this.databases.records.invalidateAnswers(this.database.id, this.siteId);
        }
        await this.comments.refreshCounters(
            { contextLevel: 'module', instanceId: this.cmId(), component: 'mod_data', itemId: entryId, area: 'database_entry' },
            this.siteId,
        );
    }
}
