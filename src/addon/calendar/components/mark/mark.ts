import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

import { CoreIconComponent } from '@components/icon/icon';

import { EVENT_ICONS } from '../../providers/calendar-helper';
import { AddonCalendarEventType } from '../../providers/records';

/** Tells the type of an event by its colour and icon, or by a dot where there is no room. */
@Component({
    selector: 'addon-calendar-mark',
    template: `
        @if (!dot()) {
            @if (image()) {
                <img [src]="image()" alt="" />
            } @else {
                <core-icon [name]="icon()" />
            }
        }
    `,
    styles: `
        :host {
            --addon-calendar-color: light-dark(#2b5c8a, #8fbcec);
            display: inline-flex;
            flex: none;
            align-items: center;
            justify-content: center;
            width: 36px;
            height: 36px;
            border-radius: 50%;
            background: color-mix(in srgb, var(--addon-calendar-color) 14%, transparent);
            color: var(--addon-calendar-color);
            font-size: 20px;
        }

        :host(.dot) {
            width: 7px;
            height: 7px;
            background: var(--addon-calendar-color);
        }

        :host(.group) {
            --addon-calendar-color: light-dark(#7a4a9a, #cda6ea);
        }

        :host(.course) {
            --addon-calendar-color: light-dark(#b3401a, #ffa27a);
        }

        :host(.category) {
            --addon-calendar-color: light-dark(#8a5a00, #ecc06a);
        }

        :host(.site) {
            --addon-calendar-color: light-dark(#1f6f4a, #7fd3a6);
        }

        @supports not (color: light-dark(red, red)) {
            :host([class]) {
                --addon-calendar-color: var(--ion-text-color);
            }
        }

        img {
            width: 22px;
            height: 22px;
        }
    `,
    host: { '[class]': 'type()', '[class.dot]': 'dot()', 'aria-hidden': 'true' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent],
})
export class AddonCalendarMarkComponent {
    readonly type = input.required<AddonCalendarEventType>();
    /** The picture of the activity that made the event. */
    readonly image = input<string>();
    readonly dot = input(false);

    protected readonly icon = computed(() => EVENT_ICONS[this.type()]);
}
