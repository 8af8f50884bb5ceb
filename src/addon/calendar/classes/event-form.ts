import { inject } from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import dayjs from 'dayjs';

import { CoreEditorChanges, findChoices, findValidChoices } from '@core/editor/classes/choices-draft';
import { joinShownText } from '@providers/sites/read-original';
import { findChanges } from '@providers/utils/changes';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import {
    AddonCalendarDuration,
    AddonCalendarEvent,
    AddonCalendarEventFormData,
    AddonCalendarEventType,
    AddonCalendarTexts,
} from '../providers/records';

const field = <T>(value: T) => new FormControl<T>(value, { nonNullable: true });
const idField = () => new FormControl<number | null>(null);

/** What an input for a day and a time holds. @param time In seconds. */
const toInput = (time: number) => dayjs(time * 1000).format('YYYY-MM-DDTHH:mm');

/** Milliseconds that count hours as clocks show them, so that no change of summer time comes between two of them. */
const toWallClock = (value: string) => Date.parse(`${value}Z`);

/** What is chosen beside the texts of an event. */
export type AddonCalendarEventChoices = Partial<AddonCalendarEventForm['group']['value']>;

/** An end belongs to its beginning, and a group to its course. */
const SETS = [
    ['timestart', 'timedurationuntil'],
    ['eventtype', 'courseid', 'categoryid', 'groupcourseid', 'groupid'],
];

const TEXTS = ['name', 'description', 'location'] as const;

const toFields = (data: AddonCalendarEventFormData) => ({
    name: data.name,
    timestart: toInput(data.timestart),
    eventtype: data.eventtype,
    courseid: data.courseid ?? null,
    groupcourseid: data.groupcourseid ?? null,
    groupid: data.groupid ?? null,
    categoryid: data.categoryid ?? null,
    description: data.description,
    location: data.location,
    duration: data.duration,
    timedurationuntil: toInput(data.timedurationuntil ?? data.timestart + 3600),
    timedurationminutes: data.timedurationminutes ?? null,
    repeat: !!data.repeats,
    repeats: data.repeats ?? 2,
    repeateditall: data.repeateditall ?? true,
});

/** What people fill in about an event. To be made in a field. */
export class AddonCalendarEventForm {
    readonly controls = {
        name: new FormControl('', { nonNullable: true, validators: [Validators.required, Validators.pattern(/\S/)] }),
        timestart: new FormControl('', { nonNullable: true, validators: Validators.required }),
        eventtype: field<AddonCalendarEventType>('user'),
        courseid: idField(),
        categoryid: idField(),
        groupcourseid: idField(),
        groupid: idField(),
        description: new FormControl<string | null>(''),
        location: field(''),
        duration: field(AddonCalendarDuration.none),
        timedurationuntil: field(''),
        timedurationminutes: new FormControl<number | null>(null),
        repeat: field(false),
        repeats: field(2),
        repeateditall: field(true),
    };
    readonly group = new FormGroup(this.controls);

    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    /** The series that the event is one of. */
    private repeatid?: number;
    private filtered?: AddonCalendarTexts;
    private shown?: AddonCalendarEventFormData;
    private start = this.group.getRawValue();

    constructor() {
        const { timestart, timedurationuntil } = this.controls;
        let before = NaN;
        timestart.valueChanges.subscribe((value) => {
            const start = toWallClock(value);
            const end = toWallClock(timedurationuntil.value);
            // Whoever moves an event moves its end with it. While somebody types there may be no time.
            if (!Number.isNaN(start - before + end)) {
                timedurationuntil.setValue(new Date(end + start - before).toISOString().slice(0, 16));
            }
            before = Number.isNaN(start) ? before : start;
        });
    }

    /** @param start In seconds. */
    begin(start: number, eventtype: AddonCalendarEventType, courseId?: number): void {
        this.group.patchValue({
            timestart: toInput(start),
            timedurationuntil: toInput(start + 3600),
            eventtype,
            courseid: courseId || null,
        });
    }

    fillWithEvent(event: AddonCalendarEvent, texts: AddonCalendarTexts, eventtype: AddonCalendarEventType): void {
        const courseid = event.course?.id ?? event.courseid ?? undefined;
        const end = event.timestart + event.timeduration;
        this.fill({
            ...texts,
            filtered: event.isFiltered ? texts : undefined,
            timestart: event.timestart,
            eventtype,
            courseid,
            groupcourseid: courseid,
            groupid: event.groupid ?? undefined,
            categoryid: event.category?.id ?? event.categoryid ?? undefined,
            duration: event.timeduration > 0 ? AddonCalendarDuration.until : AddonCalendarDuration.none,
            timedurationuntil: event.timeduration > 0 ? end : undefined,
            repeatid: event.repeatid ?? undefined,
            repeateditall: true,
        });
        this.shown = this.getData();
    }

    fill(data: AddonCalendarEventFormData): void {
        this.repeatid = data.repeatid;
        this.filtered = data.filtered;
        this.shown = data.shown;
        this.group.patchValue(toFields(data));
    }

    /** Takes what the site has now for its ground. What the user has changed stays. */
    takeCurrent(current: AddonCalendarEventFormData): void {
        const { shown, ...written } = this.getData();
        if (shown) {
            const { changes } = findChanges(shown, written);
            for (const name of TEXTS.filter((text) => shown.filtered && text in changes)) {
                changes[name] = joinShownText(written[name], shown[name], current[name]);
            }
            this.fill({ ...current, ...changes, shown: current });
            this.start = { ...this.start, ...toFields(current) };
        }
    }

    /** What counts of the fields: a group says nothing of an event that is for a course. */
    getData(): AddonCalendarEventFormData {
        const value = this.group.getRawValue();
        const { eventtype, duration } = value;

        return {
            name: value.name.trim(),
            eventtype,
            timestart: this.timeUtils.convertToTimestamp(value.timestart),
            description: value.description ?? '',
            location: value.location,
            ...(eventtype === 'course' && { courseid: value.courseid ?? undefined }),
            ...(eventtype === 'group' && {
                groupcourseid: value.groupcourseid ?? undefined,
                groupid: value.groupid ?? undefined,
            }),
            ...(eventtype === 'category' && { categoryid: value.categoryid ?? undefined }),
            duration,
            ...(duration === AddonCalendarDuration.until && {
                timedurationuntil: this.timeUtils.convertToTimestamp(value.timedurationuntil),
            }),
            ...(duration === AddonCalendarDuration.minutes && { timedurationminutes: Number(value.timedurationminutes) }),
            ...(value.repeat && { repeats: Number(value.repeats) }),
            ...(this.repeatid && { repeatid: this.repeatid, repeateditall: value.repeateditall }),
            ...(this.filtered && { filtered: this.filtered }),
            ...(this.shown && { shown: this.shown }),
        };
    }

    /** From here on it counts what the user changes. */
    keepStart(): void {
        this.start = this.group.getRawValue();
    }

    /**
     * What the user has chosen beside the texts: of an event that others may change too, nothing else.
     *
     * @param isWhole Then all counts as soon as anything is written, since an empty form may begin otherwise next time.
     */
    getChoices(isWhole: boolean): CoreEditorChanges {
        const value = this.group.getRawValue();
        const changes = findChoices(value, this.start);
        const all = () => Object.fromEntries(Object.entries(value).map(([name, now]) => [name, { value: now }]));
        const { name, description, location, ...choices } = isWhole && Object.keys(changes).length ? all() : changes;

        return choices;
    }

    /**
     * What holds of the choices that were kept.
     *
     * @param isNew Whether nobody else knows the event: then all of them do.
     */
    getValidChoices(choices: CoreEditorChanges, isNew: boolean): AddonCalendarEventChoices {
        return isNew
            ? Object.fromEntries(Object.entries(choices).map(([name, { value }]) => [name, value]))
            : findValidChoices(choices, this.start, SETS);
    }

    /** The key of what keeps the event from being sent, if anything does. */
    getProblem(): string | undefined {
        const data = this.getData();
        const problems: [boolean, string][] = [
            [this.group.invalid, 'core.errorinvalidform'],
            [data.eventtype === 'course' && !data.courseid, 'core.selectacourse'],
            [data.eventtype === 'group' && !data.groupcourseid, 'core.selectacourse'],
            [data.eventtype === 'group' && !data.groupid, 'core.selectagroup'],
            [data.eventtype === 'category' && !data.categoryid, 'core.selectacategory'],
            [
                data.duration === AddonCalendarDuration.until && !(data.timedurationuntil! >= data.timestart),
                'addon.calendar.invalidtimedurationuntil',
            ],
            [
                data.duration === AddonCalendarDuration.minutes && !(data.timedurationminutes! >= 1),
                'addon.calendar.invalidtimedurationminutes',
            ],
            [data.repeats !== undefined && !(data.repeats >= 1), 'core.errorinvalidform'],
        ];

        return problems.find(([isWrong]) => isWrong)?.[1];
    }
}
