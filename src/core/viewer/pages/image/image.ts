import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreNamePipe } from '@pipes/name';

/** Shows an image as large as the screen allows; larger ones scroll. */
@Component({
    selector: 'page-core-viewer-image',
    template: `
        <core-header closable [heading]="title()" (closed)="closeModal()" />
        <ion-content [scrollX]="true">
            <img
                class="core-white-paper"
                [src]="image()"
                [alt]="title() | coreName"
                core-external-content
                [component]="component()"
                [componentId]="componentId()"
            />
        </ion-content>
    `,
    styles: `
        img {
            display: block;
            max-width: none;
            min-width: min(100%, 40rem);
            margin: auto;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreExternalContentDirective, CoreHeaderComponent, CoreNamePipe, IonContent],
})
export class CoreViewerImagePage {
    readonly title = input<string>();
    readonly image = input('');
    readonly component = input<string>();
    readonly componentId = input<string | number>();

    private readonly modal = inject(CoreModalRef, { optional: true });

    protected closeModal(): void {
        void this.modal?.dismiss();
    }
}
