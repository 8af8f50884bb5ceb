import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChildren,
} from '@angular/core';

import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreCourseProvider } from '@core/course/providers/course';
import { readFlag } from '@singletons/flag';

import { CoreBlockHelperProvider } from '../../providers/block-helper';
import { CoreCourseBlock } from '../../providers/records';
import { CoreBlockComponent } from '../block/block';

/** Puts the blocks of a course beside what the page shows of it, or below where there is no room beside. */
@Component({
    selector: 'core-block-course-blocks',
    template: `
        <div class="core-course-blocks" [class.core-course-blocks-beside]="hasBlocks()">
            <div class="core-course-blocks-content"><ng-content /></div>
            @if (hasBlocks()) {
                <aside class="core-course-blocks-side" [class.core-hide-blocks]="hideBottomBlocks()">
                    <core-loading [hideUntil]="dataLoaded()">
                        @for (block of blocks(); track block.instanceid) {
                            <core-block
                                [block]="block"
                                contextLevel="course"
                                [instanceId]="courseId()"
                                [extraData]="extraData()"
                            />
                        }
                    </core-loading>
                </aside>
            }
        </div>
    `,
    styleUrl: './course-blocks.scss',
    host: { '[class.core-has-blocks]': 'hasBlocks()', '[class.core-no-blocks]': '!hasBlocks()' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreBlockComponent, CoreLoadingComponent],
})
export class CoreBlockCourseBlocksComponent implements OnInit {
    readonly courseId = input.required<number>();
    readonly hideBlocks = input(false, { transform: readFlag });
    /** Whether the blocks are left out where they would stand below. */
    readonly hideBottomBlocks = input(false, { transform: readFlag });
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: readFlag });

    readonly blocks = signal<CoreCourseBlock[]>([]);
    readonly dataLoaded = signal(false);

    protected readonly hasBlocks = computed(() => !this.hideBlocks() && this.blocks().length > 0);
    protected readonly extraData = computed(() => ({ downloadEnabled: this.downloadEnabled() }));

    private readonly blockHelper = inject(CoreBlockHelperProvider);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly screen = new CoreContentScreen(
        () => this.loadContent(),
        ({ cacheKey }) => cacheKey === this.courseProvider.getCourseBlocksCacheKey(this.courseId()),
    );
    private readonly blockHosts = viewChildren(CoreBlockComponent);

    constructor() {
        effect((onCleanup) => {
            const content = this.element.closest('ion-content');
            content?.classList.toggle('core-course-block-with-blocks', this.hasBlocks());
            onCleanup(() => content?.classList.remove('core-course-block-with-blocks'));
        });
    }

    async ngOnInit(): Promise<void> {
        await this.loadContent();
        this.dataLoaded.set(true);
    }

    /** Never fails. What people could do about it, the page says of its own content. */
    @CoreReads()
    async loadContent(): Promise<void> {
        this.blocks.set(await this.blockHelper.getCourseBlocks(this.courseId()).catch(() => []));
    }

    async invalidateBlocks(): Promise<void> {
        await Promise.all([
            this.blockHelper.canGetCourseBlocks() ? this.courseProvider.invalidateCourseBlocks(this.courseId()) : undefined,
            ...this.blockHosts().map((host) => host.invalidate().catch(() => undefined)),
        ]);
    }
}
