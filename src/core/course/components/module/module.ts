import { booleanAttribute, ChangeDetectionStrategy, Component, computed, DestroyRef, inject, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreCourseModuleHandlerButton } from '../../providers/module-handler';
import { CoreCourseModuleData, CoreCourseSection } from '../../providers/records';

/** One activity or resource as a row, as its handler wants it shown. */
@Component({
    selector: 'core-course-module',
    templateUrl: './module.html',
    styleUrl: './module.scss',
    host: { '[id]': '"core-course-module-" + module().id' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreIconComponent, IonBadge, IonButton, IonItem, IonLabel, IonSpinner, TranslatePipe],
})
export class CoreCourseModuleComponent {
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input.required<number>();
    readonly section = input<CoreCourseSection>();
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: booleanAttribute });

    protected readonly data = computed(() => this.module().handlerData);

    private readonly getNav = injectOpeningNav();

    constructor() {
        inject(DestroyRef).onDestroy(() => this.data()?.onDestroy?.());
    }

    protected open(event: Event): void {
        const nav = this.getNav();
        if (nav) {
            this.data()?.action?.(event, nav, this.module(), this.courseId());
        }
    }

    protected press(event: Event, button: CoreCourseModuleHandlerButton): void {
        event.preventDefault();
        event.stopPropagation();
        const nav = this.getNav();
        if (nav) {
            button.action(event, nav, this.module(), this.courseId());
        }
    }
}
