import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    Injector,
    input,
    signal,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from '@components/navigation-bar/navigation-bar';
import { CoreCourseModuleMainResourceComponent } from '@core/activity/classes/module-main-resource-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreCourseModuleContent } from '@core/course/providers/records';
import { CoreTagListComponent } from '@core/tag/components/list/list';
import { CoreTagProvider } from '@core/tag/providers/tag';
import { CoreFormatTextDirective } from '@directives/format-text';
import { leadTo } from '@singletons/lead-to';

import { AddonModBookBook, AddonModBookChapter, AddonModBookProvider } from '../../providers/book';
import { getChapters } from '../../providers/chapters';

/** A book, one chapter at a time. */
@Component({
    selector: 'addon-mod-book-index',
    templateUrl: './index.html',
    styles: `
        article {
            max-width: var(--core-text-width);
            margin: 0 auto;
            padding: var(--core-space-4);
            line-height: 1.6;
        }

        core-tag-list {
            margin-top: var(--core-space-6);
        }

        core-navigation-bar {
            display: block;
            max-width: var(--core-text-width);
            margin: 0 auto;
            border-top: 1px solid var(--core-line);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCourseActivityComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreNavBarButtonsComponent,
        CoreNavigationBarComponent,
        CoreTagListComponent,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModBookIndexComponent extends CoreCourseModuleMainResourceComponent {
    /** The one to begin with. */
    readonly chapterId = input<number | string>();
    readonly component = AddonModBookProvider.COMPONENT;

    protected readonly chapter = signal<AddonModBookChapter | undefined>(undefined);
    protected readonly current = signal<string | undefined>(undefined);
    protected readonly chapters = computed(() => {
        const contents = this.contents();

        return contents && getChapters(contents, Number(this.book()?.numbering ?? 1));
    });
    protected readonly hasArrows = computed(() => Number(this.book()?.navstyle ?? 1) !== 0);
    protected readonly hasTitles = computed(() => Number(this.book()?.navstyle) === 2);
    protected readonly previous = computed(() => this.chapters()?.[this.place() - 1]);
    protected readonly next = computed(() => (this.place() < 0 ? undefined : this.chapters()?.[this.place() + 1]));
    protected readonly hasTags = inject(CoreTagProvider).areTagsAvailableInSite();

    private readonly book = signal<AddonModBookBook | undefined>(undefined);
    private readonly books = inject(AddonModBookProvider);
    private readonly contents = signal<CoreCourseModuleContent[] | undefined>(undefined);
    private readonly injector = inject(Injector);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly place = computed(() => this.chapters()?.findIndex(({ id }) => id === this.current()) ?? -1);
    /** The chapter that the user chose last, which may still be on its way. */
    private wanted?: string;

    protected override logActivityView(id: number, name: string): Promise<void> {
        // Without a chapter it counts as a view of the first.
        const chapterId = this.chapterId() === undefined ? undefined : this.current();

        return this.books.logView(id, chapterId, name, this.siteId);
    }

    /** A book is read when its last chapter is. */
    protected override isSeen(): boolean {
        return !this.next();
    }

    protected override invalidateContent(): Promise<unknown> {
        const { id } = this.module()!;

        return this.utils.allPromises([
            this.books.records.invalidateContent(id, this.courseId(), this.siteId),
            this.courseProvider.invalidateModule(id, this.siteId),
        ]);
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        await Promise.all([this.loadRecord(), this.loadText(refresh)]);
    }

    protected async changeChapter(chapterId: string): Promise<void> {
        try {
            await this.loadChapter(chapterId);
        } catch (error) {
            if (this.wanted === chapterId) {
                // The one on screen stays, also when it is loaded anew.
                this.wanted = this.current();
            }
            this.screen.showError(error, 'addon.mod_book.errorchapter');

            return;
        }
        void this.logView(({ instance, name }) => this.books.logView(Number(instance), chapterId, name, this.siteId));
    }

    protected async showContents(): Promise<void> {
        const chapterId = await this.modals.open(
            'CoreCourseContentsPage',
            {
                entries: this.chapters() ?? [],
                selected: this.current(),
                moduleId: this.componentId,
                courseId: this.courseId(),
            },
            { lateral: true },
        );
        if (chapterId) {
            await this.changeChapter(chapterId);
        }
    }

    private async loadRecord(): Promise<void> {
        const module = this.module()!;
        const book = (await this.findRecord(this.books.records)) ?? this.book();
        this.book.set(book);
        this.description.set(book?.intro || module.description || '');
        this.dataRetrieved.emit(book ?? module);
    }

    /** A chapter can be read, and read anew, while the others and their films are still on their way. */
    private async loadText(refresh: boolean): Promise<void> {
        const isAwaited = refresh || !this.contents();
        const download = this.downloadResourceIfNeeded(refresh).then(async (result) => {
            await this.showText();
            this.warnOfMissingFiles(result);
        });
        const showFirst = async () => {
            await this.loadModuleContents(this.module()!, refresh && this.appProvider.isOnline());
            await this.showText();
        };

        await (isAwaited ? Promise.any([showFirst(), download]).catch(() => download) : download);
    }

    private async showText(): Promise<void> {
        const contents = this.module()!.contents ?? [];
        this.contents.set([...contents]);
        const chapters = this.chapters() ?? [];
        const candidates = [this.wanted, String(this.chapterId())];
        const chapterId = candidates.find((id) => chapters.some((chapter) => chapter.id === id)) ?? chapters[0]?.id;
        if (chapterId) {
            await this.loadChapter(chapterId);
        }
    }

    private async loadChapter(chapterId: string): Promise<void> {
        this.wanted = chapterId;
        const chapter = await this.books.getChapter(this.module()!, chapterId, this.siteId);
        // The user may have gone on to another one meanwhile.
        if (this.wanted === chapterId) {
            const previous = this.current();
            this.current.set(chapterId);
            this.chapter.set(chapter);
            if (previous !== chapterId) {
                void this.host.closest('ion-content')?.scrollToTop();
            }
            if (previous && previous !== chapterId) {
                afterNextRender(() => leadTo(this.host.querySelector('article')), { injector: this.injector });
            }
        }
    }
}
