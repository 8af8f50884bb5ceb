import {
    afterRenderEffect,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreGroup, CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesCategory, CoreCoursesCourseBase } from '@core/courses/providers/records';
import { CoreEditorChanges, CoreEditorChoicesDraft } from '@core/editor/classes/choices-draft';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CHOICES_ID } from '@core/editor/providers/editor-offline';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreSyncEditing } from '@providers/sync/base-sync';
import { CoreWorkUnderWay } from '@providers/sync/under-way';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import { CoreNamePipe } from '@pipes/name';

import { AddonCalendarEventChoices, AddonCalendarEventForm } from '../../classes/event-form';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarHelperProvider } from '../../providers/calendar-helper';
import { AddonCalendarOfflineProvider } from '../../providers/calendar-offline';
import { AddonCalendarSyncProvider } from '../../providers/calendar-sync';
import { AddonCalendarDuration, AddonCalendarEventFormData, AddonCalendarEventType } from '../../providers/records';

/** Creates an event, or changes one. */
@Component({
    selector: 'page-addon-calendar-edit-event',
    templateUrl: './edit-event.html',
    styleUrl: './edit-event.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreEditorComponentsModule,
        CoreHeaderComponent,
        CoreInputErrorsComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreMarkRequiredComponent,
        CoreNamePipe,
        CoreRefresherComponent,
        IonButton,
        IonContent,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonCalendarEditEventPage implements OnInit {
    /** Nothing for a new event; negative for one that only this device knows. */
    readonly eventId = input<number>();
    readonly courseId = input<number>();
    /** When a new event begins, in milliseconds. */
    readonly timestamp = input<number>();

    private readonly calendar = inject(AddonCalendarProvider);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly courseProvider = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly groupProvider = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonCalendarHelperProvider);
    private readonly nav = inject(NavController);
    private readonly offline = inject(AddonCalendarOfflineProvider);
    private readonly page = inject(NAV_PAGE);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly sync = inject(AddonCalendarSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');

    protected readonly userId = this.sites.getCurrentSiteUserId();
    protected readonly component = AddonCalendarProvider.COMPONENT;
    protected readonly durations = AddonCalendarDuration;
    protected readonly form = new AddonCalendarEventForm();
    protected readonly value = toSignal(this.form.group.valueChanges, { initialValue: this.form.group.value });
    protected readonly isLoaded = signal(false);
    protected readonly screen = new CoreContentScreen(
        (tellAge) => tellAge(),
        ({ cacheKey }) => cacheKey === this.calendar.getEventCacheKey(Number(this.eventId()), false),
    );
    private readonly allowedTypes = signal<AddonCalendarEventType[]>([]);
    /** An event keeps its type, also if the user may make no other of that. */
    protected readonly types = computed(() => [...new Set([...this.allowedTypes(), this.value().eventtype!])]);
    protected readonly categories = signal<CoreCoursesCategory[]>([]);
    protected readonly courses = signal<Pick<CoreCoursesCourseBase, 'id' | 'fullname'>[]>([]);
    /** Nothing while they are read. */
    protected readonly groups = signal<CoreGroup[] | undefined>(undefined);
    /** How many other events the series has; nothing for an event that is alone. */
    protected readonly othersCount = signal<number | undefined>(undefined);
    protected readonly hasOffline = signal(false);
    protected readonly showsMore = signal(false);
    /** Whether no site knows the event yet: then all of it goes when it is discarded, else only what was changed. */
    protected readonly isNew = computed(() => !this.eventId() || this.eventId()! < 0);
    protected readonly title = computed(() => (this.eventId() ? 'addon.calendar.editevent' : 'addon.calendar.newevent'));

    private readonly unsaved = new CoreUnsavedForm({
        element: this.formElement,
        hasChanged: () => this.hasChanged(),
        isUnkept: () => false,
    });
    /** What the event is called and says has drafts of its own. */
    private readonly choicesDraft = new CoreEditorChoicesDraft<CoreEditorChanges>({
        read: () => this.form.getChoices(this.isNew() && this.areChoicesBack),
        show: (choices) => void this.showChoices(this.form.getValidChoices(choices, this.isNew())),
    });
    /** Until then, a text that is back already must not make a choice of what an empty form begins with. */
    private areChoicesBack = false;
    private editing?: CoreSyncEditing;
    private saving?: Promise<void>;
    /** The form as it was when it was complete. */
    private original?: AddonCalendarEventFormData;

    constructor() {
        afterRenderEffect(() => {
            const form = this.formElement()?.nativeElement;
            if (form) {
                untracked(() => this.drafts.noteReturn(form, this.followChoices(form)));
            }
        });
    }

    async ngOnInit(): Promise<void> {
        await this.load();
    }

    @CoreReads()
    protected async load(): Promise<void> {
        this.isLoaded.set(false);
        this.screen.loadError.set('');
        try {
            await this.loadTypes();
            await Promise.all([this.loadEvent(), this.loadChoices()]);
            this.original = this.form.getData();
            this.form.keepStart();
        } catch (error) {
            this.screen.showLoadError(error, 'addon.calendar.errorloadevent');
        }
        this.isLoaded.set(true);
    }

    /** Reads anew what can be chosen. What was typed stays, also if that fails. */
    protected async refresh(): Promise<void> {
        await this.utils.ignoreErrors(
            Promise.all([
                this.calendar.invalidateSettings(this.siteId),
                this.courseProvider.invalidateCategories(0, true, this.siteId),
                this.courseProvider.invalidateUserCourses(this.siteId),
                this.courseProvider.invalidateCoursesByField('', '', this.siteId),
            ]),
        );
        try {
            await this.loadTypes();
            await this.loadChoices();
            if (this.form.controls.eventtype.value === 'group') {
                await this.loadGroups();
            }
        } catch (error) {
            this.screen.showError(error, 'core.errorloadingcontent');
        }
    }

    protected async chooseGroupCourse(): Promise<void> {
        this.form.controls.groupid.setValue(null);
        this.groups.set(undefined);
        try {
            await this.loadGroups();
        } catch (error) {
            this.screen.showError(error, 'core.errorloadingcontent');
        }
    }

    /** Tells the draft of a field from others. */
    protected getDraft(elementId: string) {
        return {
            contextLevel: 'user',
            contextInstanceId: this.userId,
            elementId,
            extraParams: { eventid: this.eventId() ?? 0 },
        };
    }

    /** Whoever taps twice means one event. */
    protected save(): Promise<void> {
        return (this.saving ??= this.send().finally(() => (this.saving = undefined)));
    }

    private async send(): Promise<void> {
        // For whom it is may still be on its way back.
        await this.drafts.allBack(this.formElement());
        const problem = this.form.getProblem();
        if (problem) {
            this.form.group.markAllAsDirty();
            void this.domUtils.showErrorModal(problem, true);

            return;
        }
        if (!(await this.utils.promiseWorks(this.drafts.confirmOlder(this.formElement())))) {
            return;
        }
        const loading = this.domUtils.showModalLoading('core.sending', true);
        try {
            const isSent = await this.drafts.sendForm(this.formElement(), (draft) =>
                this.sync.submitEvent(this.eventId(), this.form.getData(), this.siteId, draft),
            );
            this.unsaved.saved(isSent);
            if (!isSent) {
                const text = this.underWay.tell('core.datastoredoffline', AddonCalendarProvider.COMPONENT);
                this.domUtils.showToast(text, true, 3000, '', false);
            }
            await this.close();
        } catch (error) {
            this.unsaved.refused();
            if (this.utils.isWebServiceError(error) && !this.isNew()) {
                await this.utils.ignoreErrors(this.takeCurrent());
            }
            this.screen.showError(error, 'addon.calendar.errorsave');
        } finally {
            loading.dismiss();
        }
    }

    /** Whoever has been told that others have changed the event may save all the same. */
    private async takeCurrent(): Promise<void> {
        const options = { siteId: this.siteId, filter: false, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        this.form.takeCurrent(this.sync.readForm(await this.calendar.getEvent(this.eventId()!, options)));
        this.choicesDraft.changed();
        if (this.form.controls.eventtype.value === 'group') {
            await this.loadGroups();
        }
    }

    /** Takes back what was not sent. */
    protected async discard(): Promise<void> {
        try {
            await this.confirmDiscarding();
            const isGone = await this.sync.discard(this.eventId()!, this.siteId);
            this.unsaved.cancelled();
            await this.close();
            if (this.isNew() && !isGone) {
                // Others may see it there, so nobody must take it for deleted.
                void this.domUtils.showErrorModal('addon.calendar.alreadysent', true);
            }
        } catch (error) {
            this.screen.showError(error, 'addon.calendar.errorsave');
        }
    }

    private confirmDiscarding(): Promise<unknown> {
        if (!this.isNew()) {
            return this.domUtils.showDeleteConfirm('addon.calendar.confirmchangesdelete');
        }
        const message = this.translate.instant('addon.calendar.confirmeventdelete', { $a: this.original?.name ?? '' });

        return this.domUtils.showConfirm(
            this.textUtils.toAlertText(message),
            this.translate.instant('addon.calendar.deleteevent'),
            this.translate.instant('core.delete'),
        );
    }

    private async close(): Promise<void> {
        this.editing?.end();
        await this.nav.close(this.page);
    }

    private hasChanged(): boolean {
        return !!this.original && JSON.stringify(this.original) !== JSON.stringify(this.form.getData());
    }

    private async followChoices(form: HTMLFormElement): Promise<void> {
        await this.choicesDraft.follow(form, this.getDraft(CHOICES_ID), {});
        this.areChoicesBack = true;
        this.choicesDraft.changed();
    }

    private async showChoices(choices: AddonCalendarEventChoices): Promise<void> {
        this.form.group.patchValue(choices);
        // What else was written stands there.
        this.showsMore.set(true);
        if (choices.groupcourseid) {
            // Without them the group is still chosen, and the site decides.
            await this.utils.ignoreErrors(this.loadGroups());
            if (this.groups()?.every(({ id }) => id !== choices.groupid)) {
                this.form.controls.groupid.setValue(null);
            }
        }
    }

    private async loadTypes(): Promise<void> {
        const types = await this.calendar.getAllowedEventTypes(this.courseId(), this.siteId);
        if (!types.length) {
            throw CoreWSError.refused(this.translate.instant('addon.calendar.nopermissiontoupdatecalendar'));
        }
        this.allowedTypes.set(types);
    }

    private async loadChoices(): Promise<void> {
        const types = this.allowedTypes();
        await Promise.all([
            types.includes('category') && this.loadCategories(),
            (types.includes('course') || types.includes('group')) && this.loadCourses(),
        ]);
    }

    private async loadEvent(): Promise<void> {
        const id = Number(this.eventId());
        if (!id) {
            const types = this.allowedTypes();
            const start = this.timestamp() ? Math.floor(this.timestamp()! / 1000) : this.timeUtils.timestamp();
            this.form.begin(start, types.includes('course') ? 'course' : types[0], this.courseId());

            return;
        }

        // What is being sent must not change meanwhile.
        this.editing ??= this.screen.hold(() => this.sync.startEditing(id, this.siteId));
        await this.domUtils.explainSilence(this.editing.ready);
        // An old answer would take back what was changed elsewhere.
        const options = { siteId: this.siteId, filter: false, readingStrategy: CoreSitesReadingStrategy.PreferNetwork };
        const [[row], event] = await Promise.all([
            this.offline.events.getAll({ id }, this.siteId),
            id > 0 ? this.calendar.getEvent(id, options) : undefined,
        ]);
        if (row) {
            this.form.fill(this.offline.toFormData(row));
        } else if (event) {
            this.form.fillWithEvent(event, this.helper.getTexts(event), this.helper.getEventType(event));
        } else {
            throw CoreWSError.refused(this.translate.instant('addon.calendar.alreadysent'));
        }
        this.hasOffline.set(!!row);
        this.othersCount.set(event?.repeatid ? (event.eventcount ?? 1) - 1 : undefined);
        this.showsMore.set(true);

        if (this.form.controls.eventtype.value === 'group') {
            // Without them the group is still chosen, and the site decides.
            await this.utils.ignoreErrors(this.loadGroups());
        }
    }

    private async loadCategories(): Promise<void> {
        this.categories.set(await this.courseProvider.getCategories(0, true, this.siteId));
    }

    private async loadCourses(): Promise<void> {
        const site = await this.sites.getSite(this.siteId);
        const showsAll =
            this.utils.isTrueOrOne(site.getStoredConfig('calendar_adminseesall')) &&
            (await this.calendar.canManageEntries(this.courseId(), this.siteId));
        const courses = showsAll
            ? (await this.courseProvider.getCoursesByField('', '', this.siteId)).filter(({ id }) => id !== site.getSiteHomeId())
            : await this.courseProvider.getUserCourses(false, this.siteId);
        this.courses.set(
            courses
                .map(({ id, fullname }) => ({ id, fullname: this.textUtils.readName(fullname) }))
                .sort((a, b) => a.fullname.localeCompare(b.fullname, undefined, { sensitivity: 'base' })),
        );
    }

    private async loadGroups(): Promise<void> {
        const { groupcourseid } = this.form.controls;
        const courseId = groupcourseid.value;
        let groups: CoreGroup[] = [];
        if (courseId) {
            // Whoever has just joined a group wants to choose it.
            await this.utils.ignoreErrors(this.groupProvider.invalidateUserGroupsInCourse(courseId, this.siteId));
            groups = await this.groupProvider.getUserGroupsInCourse(courseId, this.siteId);
        }
        // Another course may have been chosen meanwhile.
        if (courseId === groupcourseid.value) {
            this.groups.set(groups);
        }
    }
}
