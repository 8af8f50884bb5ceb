import { CoreModals } from '@navigation/modals';
import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreNamePipe } from '@pipes/name';

/** Leads through content that is read one item at a time: to the previous one, to the next one, and to what is said about it. */
@Component({
    selector: 'core-navigation-bar',
    templateUrl: './navigation-bar.html',
    styleUrl: './navigation-bar.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNamePipe, CoreFormatTextDirective, CoreIconComponent, IonButton, TranslatePipe],
})
export class CoreNavigationBarComponent<T = unknown> {
    readonly previous = input<T>();
    readonly previousTitle = input<string>();
    readonly next = input<T>();
    readonly nextTitle = input<string>();
    /** HTML about the item shown. */
    readonly info = input<string>();
    /** The title of that. */
    readonly title = input<string>();
    readonly component = input<string>();
    readonly componentId = input<string | number>();
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();
    readonly courseId = input<number>();
    /** Gives the item that the user chose, as it was handed in. */
    readonly action = output<T>();

    private readonly modals = inject(CoreModals);

    protected showInfo(): void {
        void this.modals.viewText(this.title() ?? '', this.info() ?? '', {
            component: this.component(),
            componentId: this.componentId(),
            filter: true,
            contextLevel: this.contextLevel(),
            instanceId: this.contextInstanceId(),
            courseId: this.courseId(),
        });
    }
}
