import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';

import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreSitesProvider } from '@providers/sites';

const DEFAULT_PICTURE = 'assets/img/group-avatar.png';

/** The picture of a group that talks, to stand in an avatar. */
@Component({
    selector: 'addon-messages-group-picture',
    template: `
        @if (url(); as source) {
            <img core-external-content [src]="source" [siteId]="siteId" [alt]="name()" (error)="showDefault($event)" />
        } @else {
            <img [src]="defaultPicture" [alt]="name()" />
        }
    `,
    styles: `
        :host {
            display: contents;
        }

        img {
            display: block;
            width: 100%;
            height: 100%;
            border-radius: 50%;
            object-fit: cover;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreExternalContentDirective],
})
export class AddonMessagesGroupPictureComponent {
    readonly url = input<string | null>();
    /** Only where it does not stand beside the picture anyway. */
    readonly name = input('');

    protected readonly defaultPicture = DEFAULT_PICTURE;
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    protected showDefault({ target }: Event): void {
        const image = target as HTMLImageElement;
        if (!image.src.endsWith(DEFAULT_PICTURE)) {
            image.src = DEFAULT_PICTURE;
        }
    }
}
