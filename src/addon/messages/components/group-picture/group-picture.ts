import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';

import { replacePicture } from '@components/user-avatar/default-picture';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';

/** The picture of a group that talks, to stand in an avatar. */
@Component({
    selector: 'addon-messages-group-picture',
    template: `
        @if (url(); as source) {
            <img
                core-external-content
                [src]="source"
                [siteId]="siteId"
                [alt]="name() | coreName"
                (error)="replacePicture($event, defaultPicture)"
            />
        } @else {
            <img [src]="defaultPicture" [alt]="name() | coreName" />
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
    imports: [CoreNamePipe, CoreExternalContentDirective],
})
export class AddonMessagesGroupPictureComponent {
    readonly url = input<string | null>();
    /** Only where it does not stand beside the picture anyway. */
    readonly name = input('');

    protected readonly defaultPicture = 'assets/img/group-avatar.png';
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    protected readonly replacePicture = replacePicture;
}
