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
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import type { CoreListPart } from '@classes/paged-list';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CorePageComponent } from '@components/page/page';
import { CoreListContent } from '@navigation/list-content';

import { CoreTagAreaDelegate } from '../../providers/area-delegate';
import { CoreTagProvider } from '../../providers/tag';

/** The things of one kind that carry a tag. */
@Component({
    selector: 'page-core-tag-index-area',
    template: `
        <core-page [heading]="'core.tag.itemstaggedwith' | translate: { $a: titleParams() }" [content]="content">
            @if (areaComponent(); as component) {
                <ion-list class="core-page" lines="full">
                    <core-dynamic-component [component]="component" [data]="{ items: content.list.entries() }" />
                </ion-list>
            }
            <core-infinite-loading
                [enabled]="content.list.canLoadMore()"
                [error]="content.list.loadMoreError()"
                (action)="content.list.loadMore($event)"
            />
        </core-page>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreDynamicComponent, CoreInfiniteLoadingComponent, CorePageComponent, IonList, TranslatePipe],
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
    readonly items = input<unknown[]>();
    readonly canLoadMore = input<boolean>();
    readonly nextPage = input<number>();

    protected readonly content = new CoreListContent<unknown>(
        ({ page }) => this.read(page),
        (item) => JSON.stringify(item),
        'core.tag.errorloadindex',
        () => this.tags.invalidateTagIndexPerArea(...this.request()),
    );
    protected readonly areaComponent = signal<Type<unknown> | undefined>(undefined);
    protected readonly titleParams = computed(() => ({
        tagarea: this.nameKey() ? this.translate.instant(this.nameKey()!) : '',
        tag: this.tagName() ?? '',
    }));

    private readonly nameKey = linkedSignal(() => this.areaNameKey());
    private readonly areaDelegate = inject(CoreTagAreaDelegate);
    private readonly injector = inject(Injector);
    private readonly tags = inject(CoreTagProvider);
    private readonly translate = inject(TranslateService);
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
    private isFirst = true;

    async ngOnInit(): Promise<void> {
        await this.content.load();
    }

    private async read(page: number): Promise<CoreListPart<unknown>> {
        const [component, itemType, items] = [this.componentName(), this.itemType(), this.items()];
        const isKnown = this.isFirst && this.nextPage();
        this.isFirst = false;
        if (isKnown && component && itemType && items?.length) {
            this.areaComponent.set(await this.areaDelegate.getComponent(component, itemType, this.injector));

            return { entries: items, canLoadMore: !!this.canLoadMore() };
        }
        const [area] = await this.tags.getTagIndexPerArea(...this.request(), page);
        if (!area) {
            throw new CoreError();
        }
        const entries = await this.areaDelegate.parseContent(area.component, area.itemtype, area.content);
        if (!entries?.length) {
            throw new CoreError(this.translate.instant('core.tag.errorareanotsupported'));
        }
        this.areaComponent.set(await this.areaDelegate.getComponent(area.component, area.itemtype, this.injector));
        this.nameKey.set(this.areaDelegate.getDisplayNameKey(area.component, area.itemtype));

        return { entries, canLoadMore: !!area.nextpageurl };
    }
}
