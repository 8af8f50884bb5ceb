import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CorePageContent } from '@navigation/page-content';

import { CoreTagAreaDelegate } from '../../providers/area-delegate';
import { CoreTagIndex, CoreTagProvider } from '../../providers/tag';

/** Things of one kind that carry the tag. */
interface Area {
    id: number;
    componentName: string;
    itemType: string;
    nameKey: string;
    items: unknown[];
    canLoadMore: boolean;
    badge: string;
}

/** Where a tag is used. */
@Component({
    selector: 'page-core-tag-index',
    templateUrl: './index.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreSplitViewComponent,
        IonBadge,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreTagIndexPage implements OnInit {
    readonly tagId = input(0);
    readonly tagName = input('');
    readonly collectionId = input<number>();
    readonly areaId = input<number>();
    readonly fromContextId = input(0);
    readonly contextId = input<number>();
    readonly recursive = input<boolean>();

    protected readonly content = new CorePageContent(
        async () => {
            const found = await this.tags.getTagIndexPerArea(...this.request());

            return Promise.all(found.map((area) => this.readArea(area)));
        },
        'core.tag.errorloadindex',
        () => this.tags.invalidateTagIndexPerArea(...this.request()),
    );
    protected readonly areas = computed(() => (this.content.value() ?? []).filter((area) => area !== undefined));
    protected readonly firstArea = computed(() => this.areas().find(({ id }) => id === this.areaId()) ?? this.areas()[0]);
    protected readonly hasUnsupportedAreas = computed(() => !!this.content.value()?.includes(undefined));
    protected readonly selectedAreaId = signal<number | undefined>(undefined);

    private readonly areaDelegate = inject(CoreTagAreaDelegate);
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly tags = inject(CoreTagProvider);
    private readonly request = computed(
        () =>
            [
                this.tagId(),
                this.tagName(),
                this.collectionId(),
                this.areaId(),
                this.fromContextId(),
                this.contextId(),
                this.recursive() ?? true,
            ] as const,
    );

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    protected openArea({ id, nameKey, componentName, itemType, items, canLoadMore }: Area): void {
        this.selectedAreaId.set(id);
        void this.splitView().push('CoreTagIndexAreaPage', {
            tagId: this.tagId(),
            tagName: this.tagName(),
            collectionId: this.collectionId(),
            areaId: id,
            fromContextId: this.fromContextId(),
            contextId: this.contextId(),
            recursive: this.recursive() ?? true,
            areaNameKey: nameKey,
            componentName,
            itemType,
            items: [...items],
            canLoadMore,
            nextPage: 1,
        });
    }

    /** Nothing for what the app cannot show. */
    private async readArea({ ta, component, itemtype, content, nextpageurl }: CoreTagIndex): Promise<Area | undefined> {
        const items = await this.areaDelegate.parseContent(component, itemtype, content);

        return items?.length
            ? {
                  id: ta,
                  componentName: component,
                  itemType: itemtype,
                  nameKey: this.areaDelegate.getDisplayNameKey(component, itemtype),
                  items,
                  canLoadMore: !!nextpageurl,
                  badge: `${items.length}${nextpageurl ? '+' : ''}`,
              }
            : undefined;
    }
}
