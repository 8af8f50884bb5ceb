import { ChangeDetectionStrategy, Component, computed, ElementRef, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from '@components/navigation-bar/navigation-bar';
import { CoreCourseModuleMainResourceComponent } from '@core/course/classes/module-main-resource-component';
import { CoreCourseActivityComponent } from '@core/course/components/activity/activity';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModals } from '@navigation/modals';

import { AddonModBookBook, AddonModBookProvider } from '../../providers/book';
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
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCourseActivityComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreNavBarButtonsComponent,
        CoreNavigationBarComponent,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModBookIndexComponent extends CoreCourseModuleMainResourceComponent {
    /** The one to begin with. */
    readonly chapterId = input<number | string>();

    private readonly books = inject(AddonModBookProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly modals = inject(CoreModals);
    readonly component = this.books.records.component;

    protected readonly html = signal('');
    protected readonly chapters = signal<ReturnType<typeof getChapters> | undefined>(undefined);
    protected readonly hasArrows = computed(() => Number(this.book()?.navstyle ?? 1) !== 0);
    protected readonly hasTitles = computed(() => Number(this.book()?.navstyle) === 2);
    protected readonly previous = computed(() => this.chapters()?.[this.place() - 1]);
    protected readonly next = computed(() => (this.place() < 0 ? undefined : this.chapters()?.[this.place() + 1]));

    private readonly book = signal<AddonModBookBook | undefined>(undefined);
    private readonly current = signal<string | undefined>(undefined);
    private readonly place = computed(() => this.chapters()?.findIndex(({ id }) => id === this.current()) ?? -1);
    private wanted?: string;

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.books.logView(id, undefined, name, this.siteId);
    }

    protected override invalidateContent(): Promise<unknown> {
        const { id } = this.module()!;

        return this.utils.allPromises([
            this.books.records.invalidateContent(id, this.courseId(), this.siteId),
            this.courseProvider.invalidateModule(id, this.siteId),
        ]);
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        const module = this.module()!;
        const [book, { failed, error }] = await Promise.all([
            this.books.records.get(this.courseId(), module.id, { siteId: this.siteId }).catch(() => undefined),
            this.downloadResourceIfNeeded(refresh),
        ]);
        this.book.set(book);
        this.description.set(book?.intro ?? module.description ?? '');
        this.dataRetrieved.emit(book ?? module);

        const chapters = getChapters(module.contents, Number(book?.numbering ?? 1));
        this.chapters.set(chapters);
        const wanted = [this.current(), String(this.chapterId())].find((id) => chapters.some((chapter) => chapter.id === id));
        const chapterId = wanted ?? chapters[0]?.id;
        if (chapterId) {
            await this.loadChapter(chapterId);
        }
        this.warning.set(failed ? this.textUtils.escapeHTML(this.getErrorDownloadingSomeFilesMessage(error)) : '');
    }

    protected async changeChapter(chapterId: string): Promise<void> {
        try {
            await this.loadChapter(chapterId);
        } catch (error) {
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

    private async loadChapter(chapterId: string): Promise<void> {
        this.wanted = chapterId;
        const html = await this.books.getChapterContent(this.module()!, chapterId, this.siteId);
        // The user may have gone on to another one meanwhile.
        if (this.wanted === chapterId) {
            const isOther = this.current() !== chapterId;
            this.current.set(chapterId);
            this.html.set(html);
            if (isOther) {
                void this.host.closest('ion-content')?.scrollToTop();
            }
        }
    }
}
