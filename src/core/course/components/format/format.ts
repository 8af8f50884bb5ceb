/*
 * Holds the state of a course page: the selected section, how far the view of all sections
 * reaches, and the progress. New inputs arrive in ngOnChanges, which looks up the parts a format
 * replaces, chooses a section and calculates download statuses. The first choice, the selector,
 * tab events and neighbours all go through sectionChanged, which scrolls and logs the view. In the
 * view of all sections, showMoreActivities moves showSectionId on in steps, driven by the end of
 * the list and by idle time, while canLoadMore is true. Status events can turn separate downloads
 * into one of the whole section.
 */
import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    Injector,
    input,
    linkedSignal,
    OnChanges,
    output,
    signal,
    SimpleChanges,
    Type,
    viewChild,
    viewChildren,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModals } from '@navigation/modals';
import { CoreScreen } from '@navigation/screen';
import { CoreDownloadRefreshComponent } from '@components/download-refresh/download-refresh';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreBlockCourseBlocksComponent } from '@core/block/components/course-blocks/course-blocks';
import { CoreConstants } from '@singletons/constants';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { readFlag } from '@singletons/flag';
import { onIdle } from '@singletons/idle';
import { leadTo } from '@singletons/lead-to';
import { onceLaidOut } from '@singletons/once-laid-out';

import { addToProgress, canViewSection, isAllSections, isListed } from '../../classes/section-view';
import { CompletionState } from '../../constants';
import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseFormatDelegate } from '../../providers/format-delegate';
import { CoreCourseSectionDownloads } from '../../downloads/section-downloads';
import { CoreCourseModulePrefetchDelegate } from '../../downloads/module-prefetch-delegate';
import { CoreCourseModuleCompletionData, CoreCourseSection } from '../../providers/records';
import { CoreCourseSectionListComponent } from '../section-list/section-list';
import { CoreCourseSectionComponent } from '../section/section';
import { CoreCourseSummaryComponent } from '../summary/summary';
import { toFormatForTemplates } from './for-templates';
import { onReached } from './when-needed';

/** How many visible activities one step of the view of all sections adds at least. */
const LOAD_MORE_ACTIVITIES = 20;

/** What can be pulled to refresh the page. */
export interface CoreCourseRefresher {
    /**
     * Handed on to the components that replace parts of the page; doRefresh does not call it
     * itself.
     */
    complete(): unknown;
}

/** The parts of the page that a format may replace. */
const REPLACEMENTS = {
    format: 'getCourseFormatComponent',
    summary: 'getCourseSummaryComponent',
    selector: 'getSectionSelectorComponent',
    single: 'getSingleSectionComponent',
    all: 'getAllSectionsComponent',
} as const;

/** Shows the contents of a course in the way of its format: one section, or all of them, and how far the user is. */
@Component({
    selector: 'core-course-format',
    templateUrl: './format.html',
    styleUrl: './format.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBlockCourseBlocksComponent,
        CoreCourseSectionComponent,
        CoreCourseSectionListComponent,
        CoreCourseSummaryComponent,
        CoreDownloadRefreshComponent,
        CoreDynamicComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        TranslatePipe,
    ],
})
export class CoreCourseFormatComponent implements OnChanges {
    /**
     * Also written to: adjustProgress stores the new progress in this object.
     */
    readonly course = input.required<CoreCoursesAnyCourse>();
    /** In the course's order; the first may stand for all sections. */
    readonly sections = input<CoreCourseSection[]>([]);
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: readFlag });
    /**
     * This and the number are looked at only while nothing is selected; a later change does not
     * move the user.
     */
    readonly initialSectionId = input<number>();
    readonly initialSectionNumber = input<number>();
    /** The module whose row is scrolled to at first. */
    readonly moduleId = input<number>();
    /**
     * Emitted after the progress was adjusted, so a listener finds the new value in the course.
     */
    readonly completionChanged = output<CoreCourseModuleCompletionData>();

    /**
     * Undefined until the first choice. After a reload it is replaced by the new object with the
     * same id.
     */
    readonly selectedSection = signal<CoreCourseSection | undefined>(undefined);
    /**
     * Becomes true with the first section shown and stays so, also during reloads.
     */
    readonly loaded = signal(false);
    /** Index of the last section that the view of all sections shows. */
    readonly showSectionId = signal(0);
    /**
     * While true, idle time keeps adding sections; setting it to false ends that.
     */
    readonly canLoadMore = signal(false);
    /**
     * Also keeps a second selector from being opened over the first.
     */
    readonly sectionSelectorExpanded = signal(false);

    /**
     * The entry for all sections does not count: that entry and one real section give false.
     */
    readonly hasSeveralSections = computed(() => this.sections().filter((section) => !isAllSections(section)).length > 1);
    readonly previousSection = computed(() => this.findNeighbour(-1));
    readonly nextSection = computed(() => this.findNeighbour(1));

    /**
     * A part without an entry here has no replacement from the format.
     */
    protected readonly components = signal<Partial<Record<keyof typeof REPLACEMENTS, Type<unknown>>>>({});
    private readonly forTemplates = toFormatForTemplates(this);
    /**
     * Built anew when an input or the selection changes, but the component object in it stays the
     * same one.
     */
    protected readonly data = computed(() => ({
        coreCourseFormatComponent: this.forTemplates,
        course: this.course(),
        sections: this.sections(),
        initialSectionId: this.initialSectionId(),
        initialSectionNumber: this.initialSectionNumber(),
        downloadEnabled: this.downloadEnabled(),
        moduleId: this.moduleId(),
        completionChanged: this.completionChanged,
        section: this.selectedSection(),
    }));
    protected readonly isAllShown = computed(() => !!this.selectedSection() && isAllSections(this.selectedSection()!));
    /**
     * Index 0 is the entry for all sections, so the slice starts at 1. With showSectionId 3 it
     * takes the indexes 1 to 3 and then drops sections that are not listed or have no content.
     */
    protected readonly shownSections = computed(() => {
        const selected = this.selectedSection();
        if (!selected) {
            return [];
        }

        return this.isAllShown()
            ? this.sections()
                  .slice(1, this.showSectionId() + 1)
                  .filter((section) => isListed(section) && section.hasContent)
            : [selected];
    });
    /**
     * The function runs when it is first read, so it can use formatDelegate although that field is
     * assigned further down.
     */
    protected readonly hasSelector = computed(
        () => this.hasSeveralSections() && this.formatDelegate.displaySectionSelector(this.course()),
    );
    protected readonly hasBlocks = computed(() => this.formatDelegate.displayBlocks(this.course()));
    /**
     * Can be set here after a completion change, and falls back to the course's own value when
     * another course object comes in.
     */
    protected readonly progress = linkedSignal(() => this.course().progress);
    /** Counts the activities that the user marked, for what is worked out from them. */
    protected readonly completions = signal(0);

    private readonly sectionDownloads = inject(CoreCourseSectionDownloads);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly formatDelegate = inject(CoreCourseFormatDelegate);
    private readonly injector = inject(Injector);
    private readonly modals = inject(CoreModals);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    /**
     * Read once, so requests and event filters keep to the site the page was opened on, even if
     * the current site changes.
     */
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly dynamicComponents = viewChildren(CoreDynamicComponent);
    private readonly courseBlocks = viewChild(CoreBlockCourseBlocksComponent);
    private readonly end = viewChild<ElementRef<HTMLElement>>('end');
    /**
     * Tells a new format from a reload, and lets getComponents drop answers that belong to an
     * earlier format.
     */
    private lastCourseFormat?: string;
    /**
     * Ends the wait for the row of moduleId; set only if the first section was shown with one.
     */
    private stopAwaitingRow?: () => void;
    private readonly screen = new CoreScreen();

    constructor() {
        // The row may never appear, so the wait has to end with the component.
        inject(DestroyRef).onDestroy(() => this.stopAwaitingRow?.());
        this.screen.on(
            CoreEventsProvider.SECTION_STATUS_CHANGED,
            (data) => {
                // The conversion lets a course id that arrives as a string match the numeric one.
                if (Number(data.courseId) === this.course().id) {
                    void this.updateSectionStatus(data.sectionId);
                }
            },
            this.siteId,
        );
        this.screen.on(CoreEventsProvider.SELECT_COURSE_TAB, ({ name, sectionId, sectionNumber }) => {
            // An id takes precedence over a number. If the event has neither, the comparison is
            // with NaN, which equals nothing, so no section is found.
            const wanted = this.sections().find((section) =>
                (sectionId ?? null) !== null ? section.id === sectionId : section.section === (sectionNumber ?? NaN),
            );
            // An event that names a tab is not meant for a section here and is ignored.
            if (!name && wanted) {
                this.sectionChanged(wanted);
            }
        });
        // Nobody should wait for more at the end of the list, so it grows before that is reached.
        onReached(this.end, () => this.showMoreActivities());
        effect((onCleanup) => {
            // Read only to make the effect depend on it. canLoadMore often stays true from one
            // step to the next, which would not run the effect again, and the idle loading would
            // stop after one step.
            this.showSectionId();
            if (this.canLoadMore()) {
                onCleanup(onIdle(() => this.showMoreActivities()));
            }
        });
    }

    ngOnChanges({ course, sections, downloadEnabled }: SimpleChanges): void {
        if (course) {
            void this.getComponents();
        }
        // An empty list chooses nothing, so loaded stays false until sections arrive.
        if (sections && this.sections().length) {
            void this.chooseSection();
        }
        // Runs when downloads are switched on or the sections are replaced, as new section objects
        // have no status yet.
        if (this.downloadEnabled() && (downloadEnabled || sections)) {
            void this.calculateSectionsStatus();
        }
    }

    sectionChanged(newSection: CoreCourseSection): void {
        const previous = this.selectedSection();
        // Compared by id: a reloaded section is a new object but not another section, so it
        // neither scrolls the page nor counts as a view.
        const isOther = previous?.id !== newSection.id;
        this.selectedSection.set(newSection);
        // The view of all sections starts from 0 when it is newly chosen. On a reload the index is
        // kept but limited to the new length: 8 becomes 6 if only six entries are left.
        if (isAllSections(newSection)) {
            // What was shown already stays, or a reload would take away what the user is looking at.
            this.showSectionId.update((index) => (isOther ? 0 : Math.min(index, this.sections().length)));
            this.canLoadMore.set(false);
            if (isOther) {
                this.showMoreActivities();
            } else {
                // The reload may have added or removed sections behind the last one shown, so this
                // is worked out again, after the index was updated.
                this.canLoadMore.set(this.hasMore());
            }
        }
        if (!isOther) {
            return;
        }
        // Otherwise a row that is laid out late would pull the page away from the section just
        // chosen.
        this.stopAwaitingRow?.();
        // Only the first section shown leads to the module's row; any later choice starts at the
        // top.
        if (!previous && this.moduleId()) {
            const row = `#core-course-module-${this.moduleId()}`;
            this.stopAwaitingRow = onceLaidOut(this.element, row, (found) => found.scrollIntoView({ block: 'center' }));
        } else {
            void this.element.closest('ion-content')?.scrollToTop(0);
        }
        // Logging is incidental, so a failure leaves the section on screen without an error.
        this.courseProvider
            .logView(this.course().id, newSection.section, this.siteId, this.course().fullname)
            .catch(() => undefined);
    }

    /** From the end of one section to the start of another. */
    protected goOn(section: CoreCourseSection): void {
        this.sectionChanged(section);
        const lead = () => {
            // Either the selector's button or a heading can name the section. One that is not
            // displayed has no client rects and is passed over.
            const names = this.element.querySelectorAll<HTMLElement>('#core-course-section-button, .core-section-header h2');
            leadTo([...names].find((name) => name.getClientRects().length));
        };
        // The new section is not in the page yet when sectionChanged returns. The injector is
        // passed because this runs outside an injection context.
        afterNextRender(lead, { injector: this.injector });
    }

    /** Lets the user choose a section from a list. */
    async showSectionSelector(_event?: Event): Promise<void> {
        if (this.sectionSelectorExpanded()) {
            return;
        }
        this.sectionSelectorExpanded.set(true);
        try {
            const params = { course: this.course(), sections: this.sections(), selected: this.selectedSection() };
            const section = await this.modals.open('CoreCourseSectionSelectorPage', params);
            if (section) {
                // The course may have been loaded anew while its sections were shown.
                this.sectionChanged(this.sections().find(({ id }) => id === section.id) ?? section);
            }
        } finally {
            // Also runs if the modal fails, or the check at the start would block the selector for
            // good.
            this.sectionSelectorExpanded.set(false);
        }
    }

    /** The user wants to download a section, or all of them. */
    async prefetch(section: CoreCourseSection): Promise<void> {
        // Set on the section object itself and cleared in the finally block, so it covers the size
        // check and not the download.
        section.isCalculating = true;
        try {
            await this.sectionDownloads.confirmSize(this.course().id, section, this.sections(), false, this.siteId);
            // Not awaited, so that the calculating state ends as the download begins.
            // prefetchSection handles its own errors, which the catch below would not see.
            void this.prefetchSection(section, true);
        } catch (error) {
            this.screen.showError(error, 'core.course.errordownloadingsection');
        } finally {
            section.isCalculating = false;
        }
    }

    /** @param manual Whether the user asked for it, and wants to know if it fails. */
    async prefetchSection(section: CoreCourseSection, manual = false): Promise<void> {
        try {
            await this.sectionDownloads.prefetch(section, this.course().id, this.sections(), this.siteId);
        } catch (error) {
            if (manual) {
                this.screen.showError(error, 'core.course.errordownloadingsection');
            }
        }
    }

    /** Refreshes what stands beside the sections, and what a format put in their place. The page reloads the sections. */
    async doRefresh(refresher?: CoreCourseRefresher, done?: () => void, afterCompletionChange = false): Promise<void> {
        const blocks = this.courseBlocks();
        // Both run side by side. Blocks whose cached data could not be invalidated are still
        // loaded again; without blocks on the page the entry is undefined, which Promise.all
        // accepts.
        await Promise.all([
            ...this.callComponents('doRefresh', [refresher, done, afterCompletionChange]),
            blocks
                ?.invalidateBlocks()
                .catch(() => undefined)
                .then(() => blocks.loadContent()),
        ]);
    }

    /** Adds the next sections to the view of all of them. */
    showMoreActivities(infiniteComplete?: () => void): void {
        const sections = this.sections();
        // Starts behind the last section shown, and each step counts from 0. The loop stops on the
        // section that reaches the limit without moving past it, so that section is shown whole:
        // with 2, 0 and 25 visible activities from index 1, it stops at index 3.
        let index = this.showSectionId() + 1;
        for (let count = 0; index < sections.length; index++) {
            const { hasContent, modules } = sections[index];
            // Only an explicit 0 hides an activity; a missing value counts as visible. Sections
            // without content add nothing but are still passed over.
            count += hasContent ? (modules ?? []).filter(({ visibleoncoursepage }) => visibleoncoursepage !== 0).length : 0;
            if (count >= LOAD_MORE_ACTIVITIES) {
                break;
            }
        }
        // If the list ran out before the limit, the index equals its length, which the slices
        // tolerate.
        this.showSectionId.set(index);
        // hasMore reads showSectionId, so the index must be set first.
        this.canLoadMore.set(this.hasMore());
        if (!this.canLoadMore()) {
            // What is left has nothing to load, like a section that is closed; nobody would ask for it again.
            this.showSectionId.set(sections.length);
        }
        // Called even if nothing was added, so whoever asked for more can stop waiting.
        infiniteComplete?.();
    }

    ionViewDidEnter(): void {
        this.callComponents('ionViewDidEnter');
        if (!this.downloadEnabled() || !this.sections().length) {
            return;
        }
        const selected = this.selectedSection();
        const { id } = this.course();
        // Statuses may have changed while the page was away. For a single section only its own is
        // calculated, otherwise those of all sections.
        const calculation =
            selected && !isAllSections(selected)
                ? this.sectionDownloads.calculateStatus(selected, id, false, false, this.siteId)
                : this.sectionDownloads.calculateStatuses(this.sections(), id, false, false, this.siteId);
        calculation.catch(() => undefined);
    }

    ionViewDidLeave(): void {
        this.callComponents('ionViewDidLeave');
    }

    onCompletionChange(completionData: CoreCourseModuleCompletionData): void {
        // Compares with false strictly: for true or undefined the progress stays as it is.
        if (completionData.valueused === false) {
            // The page will not load the course again.
            this.adjustProgress(completionData.state === CompletionState.complete);
        }
        this.completions.update((count) => count + 1);
        this.completionChanged.emit(completionData);
    }

    private async getComponents(): Promise<void> {
        const course = this.course();
        // A reload with the same format keeps the components already found. A course without a
        // format is looked up each time.
        if (course.format === this.lastCourseFormat && this.lastCourseFormat !== undefined) {
            return;
        }
        this.lastCourseFormat = course.format;
        // Clears the parts of the former format at once, so they are not shown for the new one
        // during the lookup.
        this.components.set({});
        await Promise.all(
            Object.entries(REPLACEMENTS).map(async ([part, getter]) => {
                // A lookup that fails counts as no replacement and does not hold up the other
                // parts.
                const component = await this.formatDelegate[getter](this.injector, course).catch(() => undefined);
                // Drops an answer that arrives after the course has changed to another format.
                if (component && course.format === this.lastCourseFormat) {
                    // The lookups finish in any order, so each adds its part to the current value
                    // instead of overwriting it.
                    this.components.update((components) => ({ ...components, [part]: component }));
                }
            }),
        );
    }

    private async chooseSection(): Promise<void> {
        // Kept for the comparison after the await, when either may have changed.
        const [sections, selected] = [this.sections(), this.selectedSection()];
        // First the section on screen, found by id in the new list. With nothing selected, a
        // course of one section takes the first entry, and one of several takes the initial
        // section if it can be viewed. If the selected section is gone, nothing is chosen here and
        // the format decides below.
        const chosen =
            sections.find(({ id }) => id === selected?.id) ??
            (this.hasSeveralSections() || selected ? (!selected && this.findInitialSection()) || undefined : sections[0]);
        if (chosen) {
            this.showFirst(chosen);

            return;
        }

        const current = await this.formatDelegate.getCurrentSection(this.course(), sections);
        // Another section may have been chosen, or the list have been loaded anew.
        if (sections === this.sections() && selected === this.selectedSection()) {
            // A marked section may still be closed to the user.
            this.showFirst(
                [current, ...sections].find((section) => isAllSections(section) || canViewSection(section)) ?? current,
            );
        }
    }

    private showFirst(section: CoreCourseSection): void {
        this.sectionChanged(section);
        // Set after the selection, so the page does not count as loaded while it has no section.
        this.loaded.set(true);
    }

    private findInitialSection(): CoreCourseSection | undefined {
        const [initialId, initialNumber] = [this.initialSectionId(), this.initialSectionNumber()];
        // The first section that matches either input wins. An id or number of 0 counts as not
        // given.
        const found = this.sections().find(
            ({ id, section }) => (!!initialId && id === initialId) || (!!initialNumber && section === initialNumber),
        );

        // A closed section gives undefined, and chooseSection then asks the format, as if none had
        // been wanted.
        return found && (isAllSections(found) || canViewSection(found)) ? found : undefined;
    }

    private findNeighbour(step: 1 | -1): CoreCourseSection | undefined {
        const [sections, selected] = [this.sections(), this.selectedSection()];
        // The view of all sections has no neighbours.
        if (!selected || isAllSections(selected)) {
            return undefined;
        }
        const index = sections.findIndex(({ id }) => id === selected.id);
        // Going back, the nearest section comes first: from index 2 the order is 1, 0. The slice
        // is a copy, so reversing leaves the input alone. If the selected section is not in the
        // list, the index is -1 and Math.max makes the way back empty.
        const candidates = step > 0 ? sections.slice(index + 1) : sections.slice(0, Math.max(index, 0)).reverse();

        return candidates.find((section) => !isAllSections(section) && canViewSection(section));
    }

    private hasMore(): boolean {
        // Stricter than shownSections: a section without modules may be shown but is no reason to
        // go on loading.
        return this.sections()
            .slice(this.showSectionId() + 1)
            .some((section) => isListed(section) && section.hasContent && section.modules?.length);
    }

    /** Templates of sites call it too, and may ask for a refresh. */
    async calculateSectionsStatus(refresh = false): Promise<void> {
        try {
            await this.sectionDownloads.calculateStatuses(this.sections(), this.course().id, refresh, true, this.siteId);
        } catch {
            // The sections then show no status.
        }
    }

    private async updateSectionStatus(sectionId: number): Promise<void> {
        const section = this.sections().find(({ id }) => id === sectionId);
        // While the section is downloaded as a whole, that download must not be started a second
        // time by its own status events.
        if (!section || !this.downloadEnabled() || this.isBeingDownloaded(section)) {
            return;
        }
        try {
            await this.sectionDownloads.calculateStatus(section, this.course().id, false, true, this.siteId);
        } catch {
            // Without a new status there is nothing to decide, and the event was no request of the
            // user, so no error is shown.
            return;
        }
        // Asked again because a download of the section may have started during the calculation.
        if (section.downloadStatus === CoreConstants.DOWNLOADING && !this.isBeingDownloaded(section)) {
            // All that is in it is on its way, each by itself. As one download its progress can be shown; nobody is asked again.
            await this.prefetchSection(section);
        }
    }

    private isBeingDownloaded(section: CoreCourseSection): boolean {
        const id = this.sectionDownloads.getDownloadId(section);

        return this.prefetchDelegate.isBeingDownloaded(id, this.siteId, this.course().id);
    }

    private adjustProgress(isComplete: boolean): void {
        const progress = this.progress();
        // A course without a numeric progress is left without one.
        if (typeof progress === 'number') {
            const modules = this.courseProvider.getSectionsModules(this.sections());
            // One activity counts as its share of those that track completion: with four of them
            // 50 becomes 75, and the result stays between 0 and 100.
            this.progress.set(addToProgress(progress, isComplete ? 1 : -1, modules));
            // Keeps the course object in step for others that hold it. Changing a property does
            // not notify signals, which is why the signal is set as well.
            this.course().progress = this.progress();
        }
    }

    private callComponents(name: string, params: unknown[] = []): unknown[] {
        // Returns one result for each dynamic component: doRefresh waits for them, while the view
        // events ignore them.
        return this.dynamicComponents().map((component) => component.callComponentFunction(name, params));
    }
}
