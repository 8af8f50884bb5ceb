import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal, OnInit, signal } from '@angular/core';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCoursesHelperProvider } from '@core/courses/providers/courses-helper';
import { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreEventsProvider } from '@providers/events';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { EVENT_TYPES } from '../../constants';
import { AddonCalendarProvider } from '../../providers/calendar';
import { getFilter } from '../../providers/calendar-helper';
import { AddonCalendarEventType, AddonCalendarFilter } from '../../providers/records';
import { AddonCalendarMarkComponent } from '../mark/mark';

/** Lets people choose which events they see. Each choice counts at once. */
@Component({
    selector: 'addon-calendar-filter-popover',
    template: `
        @for (type of types; track type) {
            <ion-toggle justify="space-between" [checked]="current()[type]" (ionChange)="switchType(type, $event.detail.checked)">
                <span class="addon-calendar-type">
                    <addon-calendar-mark [type]="type" />
                    {{ 'addon.calendar.' + type + 'events' | translate }}
                </span>
            </ion-toggle>
        }
        @if (hasCourses() && courses()?.length) {
            <fieldset>
                <legend class="core-visually-hidden">{{ 'core.course' | translate }}</legend>
                @for (course of courses(); track course.id) {
                    <label class="core-field-check">
                        <input
                            type="radio"
                            name="addon-calendar-course"
                            [checked]="course.id === (current().courseId || -1)"
                            (change)="chooseCourse(course)"
                        />
                        <core-format-text [text]="course.fullname" contextLevel="course" [contextInstanceId]="course.id" />
                    </label>
                }
            </fieldset>
        }
    `,
    styles: `
        :host {
            display: block;
            width: min(320px, calc(100vw - 32px));
            max-height: 80vh;
            overflow: auto;
            padding: var(--core-space-2) var(--core-space-4);
        }

        ion-toggle {
            width: 100%;
            min-height: 52px;
        }

        .addon-calendar-type {
            display: flex;
            gap: var(--core-space-3);
            align-items: center;
        }

        fieldset {
            margin: var(--core-space-2) 0 0;
            padding: var(--core-space-2) 0 0;
            border: 0;
            border-top: 1px solid var(--core-line);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonCalendarMarkComponent, CoreFormatTextDirective, IonToggle, TranslatePipe],
})
export class AddonCalendarFilterPopoverComponent implements OnInit {
    readonly filter = input<AddonCalendarFilter>(getFilter());

    private readonly coursesHelper = inject(CoreCoursesHelperProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly types = EVENT_TYPES;
    /** The first stands for all courses. They come when the types can be chosen already. */
    protected readonly courses = signal<readonly CoreCoursesUserCourse[] | undefined>(undefined);
    protected readonly current = linkedSignal(() => this.filter());
    /** Only these types of events belong to courses. */
    protected readonly hasCourses = computed(() => this.current().course || this.current().category || this.current().group);

    async ngOnInit(): Promise<void> {
        const answer = await this.utils.ignoreErrors(this.coursesHelper.getCoursesForPopover());
        this.courses.set(answer?.courses);
    }

    protected switchType(type: AddonCalendarEventType, isShown: boolean): void {
        this.change({ [type]: isShown });
    }

    protected chooseCourse({ id }: CoreCoursesUserCourse): void {
        this.change({ courseId: id });
    }

    private change(changes: Partial<AddonCalendarFilter>): void {
        const filter = { ...this.current(), ...changes };
        const courses = this.courses();
        if (courses) {
            const course = courses.find(({ id }) => id > 0 && id === Number(filter.courseId));
            filter.courseId = course?.id;
            filter.categoryId = course?.category;
        }
        filter.filtered = !!filter.courseId || this.types.some((type) => !filter[type]);
        this.current.set(filter);
        this.events.trigger(AddonCalendarProvider.FILTER_CHANGED_EVENT, filter);
    }
}
