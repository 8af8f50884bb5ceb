import {
    ChangeDetectionStrategy,
    Component,
    computed,
    inject,
    Injector,
    input,
    linkedSignal,
    OnInit,
    signal,
    Type,
} from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreScreen } from '@navigation/screen';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreTagAreaDelegate } from '../../providers/area-delegate';
import { CoreTagProvider } from '../../providers/tag';

/** The things of one kind that carry a tag. */
@Component({
    selector: 'page-core-tag-index-area',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ 'core.tag.itemstaggedwith' | translate: { $a: titleParams() } }}</ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <core-refresher [disabled]="!loaded()" (refresh)="$event(refreshData())" />
            <core-loading [hideUntil]="loaded()">
                @if (screen.loadError()) {
                    <core-load-error [message]="screen.loadError()" (retry)="$event(refreshData())" />
                } @else {
                    @if (areaComponent(); as component) {
                        <ion-list class="core-page" lines="full">
                            <core-dynamic-component [component]="component" [data]="{ items: shownItems() }" />
                        </ion-list>
                    }
                    <core-infinite-loading [enabled]="hasMore()" [error]="loadMoreError()" (action)="loadMore($event)" />
                }
            </core-loading>
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreDynamicComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreTagIndexAreaPage implements OnInit {
    readonly tagId = input(0);
    readonly tagName = input<string>();
    readonly collectionId = input<number>();
    readonly areaId = input<number>();
    readonly fromContextId = input<number>();
    readonly contextId = input<number>();
    readonly recursive = input<boolean>();
    readonly areaNameKey = input<string>();
    readonly componentName = input<string>();
    readonly itemType = input<string>();
    /** The first page, if the screen before has it already. */
    readonly items = input<unknown[]>([]);
    readonly canLoadMore = input(false);
    readonly nextPage = input(0);

    protected readonly shownItems = linkedSignal(() => this.items());
    protected readonly hasMore = linkedSignal(() => this.canLoadMore());
    protected readonly loadMoreError = signal(false);
    protected readonly loaded = signal(false);
    protected readonly areaComponent = signal<Type<unknown> | undefined>(undefined);
    protected readonly titleParams = computed(() => ({
        tagarea: this.nameKey() ? this.translate.instant(this.nameKey()!) : '',
        tag: this.tagName() ?? '',
    }));

    private readonly nameKey = linkedSignal(() => this.areaNameKey());
    private readonly areaDelegate = inject(CoreTagAreaDelegate);
    private readonly injector = inject(Injector);
    protected readonly screen = new CoreScreen();
    private readonly tags = inject(CoreTagProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly request = computed(
        () =>
            [
                this.tagId(),
                this.tagName(),
                this.collectionId(),
                this.areaId(),
                this.fromContextId(),
                this.contextId(),
                this.recursive(),
            ] as const,
    );
    private pageToLoad = 0;

    async ngOnInit(): Promise<void> {
        this.pageToLoad = this.nextPage();
        const [component, itemType] = [this.componentName(), this.itemType()];
        if (component && itemType && this.items().length && this.pageToLoad) {
            this.areaComponent.set(await this.areaDelegate.getComponent(component, itemType, this.injector));
        } else {
            await this.fetchData(true);
        }
        this.loaded.set(true);
    }

    async refreshData(): Promise<void> {
        await this.utils.ignoreErrors(this.tags.invalidateTagIndexPerArea(...this.request()));
        await this.fetchData(true);
    }

    async loadMore(infiniteComplete: () => void): Promise<void> {
        await this.fetchData();
        infiniteComplete();
    }

    private async fetchData(refresh = false): Promise<void> {
        this.loadMoreError.set(false);
        const page = refresh ? 0 : this.pageToLoad;
        try {
            const [area] = await this.tags.getTagIndexPerArea(...this.request(), page);
            if (!area) {
                throw new CoreError();
            }
            const { component, itemtype, content, nextpageurl } = area;
            const items = await this.areaDelegate.parseContent(component, itemtype, content);
            if (!items?.length) {
                throw new CoreError(this.translate.instant('core.tag.errorareanotsupported'));
            }
            const areaComponent = await this.areaDelegate.getComponent(component, itemtype, this.injector);
            if (page && page !== this.pageToLoad) {
                // The list was begun anew meanwhile.
                return;
            }
            this.areaComponent.set(areaComponent);
            this.shownItems.set(page ? [...this.shownItems(), ...items] : items);
            this.nameKey.set(this.areaDelegate.getDisplayNameKey(component, itemtype));
            this.hasMore.set(!!nextpageurl);
            this.screen.loadError.set('');
            this.pageToLoad = page + 1;
        } catch (error) {
            this.loadMoreError.set(true);
            this.screen.showLoadError(error, 'core.tag.errorloadindex', this.shownItems().length > 0);
        }
    }
}
