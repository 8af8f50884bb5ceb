import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';

import { CoreIconComponent } from '@components/icon/icon';
import { isSecondClick } from '@singletons/second-click';

/** Names something that opens outside this screen, such as a file or a link, and opens it. */
@Component({
    selector: 'core-course-opener',
    template: `
        @if (image()) {
            <img [src]="image()" alt="" />
        }
        @if (heading()) {
            <p class="core-course-opener-details">{{ heading() }}</p>
        }
        <p class="core-course-opener-name">
            <bdi [dir]="isAddress() ? 'ltr' : 'auto'">{{ name() }}</bdi>
        </p>
        @if (details()) {
            <p class="core-course-opener-details">{{ details() }}</p>
        }
        <ion-button expand="block" [disabled]="disabled()" (click)="tapped($event)">
            <core-icon slot="start" [name]="icon()" />
            {{ label() }}
        </ion-button>
    `,
    styleUrl: './opener.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonButton],
})
export class CoreCourseOpenerComponent {
    readonly image = input<string>();
    /** Stands before the name. */
    readonly heading = input<string>();
    readonly name = input.required<string>();
    /** Whether the name is an address, which is read from left to right in every language. */
    readonly isAddress = input(false);
    readonly details = input<string>();
    /** What the button says. */
    readonly label = input.required<string>();
    readonly icon = input.required<string>();
    readonly disabled = input(false);
    /** Gives the button. */
    readonly open = output<Element>();

    protected tapped(event: Event): void {
        if (!isSecondClick(event)) {
            this.open.emit(event.currentTarget as Element);
        }
    }
}
