import { ChangeDetectionStrategy, Component, DestroyRef, ElementRef, inject, input, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';

/** Plays a film or a sound while it arrives. Hands back whether the device cannot. */
@Component({
    selector: 'page-core-viewer-film',
    template: `
        <core-header closable [heading]="title()" (closed)="modal.dismiss()" />
        <ion-content [scrollY]="false">
            <video #player controls autoplay playsinline [src]="url()" (error)="giveUp($event)"></video>
        </ion-content>
    `,
    styles: `
        video {
            display: block;
            width: 100%;
            height: 100%;
            background: #000;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHeaderComponent, IonContent],
})
export class CoreViewerFilmPage {
    readonly url = input.required<string>();
    readonly title = input.required<string>();

    readonly modal = inject<CoreModalRef<boolean>>(CoreModalRef);
    private readonly player = viewChild<ElementRef<HTMLVideoElement>>('player');

    constructor() {
        inject(DestroyRef).onDestroy(() => {
            // Browsers go on fetching the film of a player that is gone, and what people want next waits for that.
            const player = this.player()?.nativeElement;
            player?.removeAttribute('src');
            player?.load();
        });
    }

    protected giveUp({ target }: Event): void {
        if ((target as HTMLVideoElement).error?.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED) {
            void this.modal.dismiss(true);
        }
    }
}
