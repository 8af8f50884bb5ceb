import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreExternalContentDirective } from '@directives/external-content';

import { DEFAULT_PICTURE, replacePicture } from './default-picture';
import type { CoreUserAvatarComponent } from './user-avatar';

/** What stands in the avatar of a person. */
@Component({
    selector: 'core-user-avatar-picture',
    template: `
        @if (avatar().opensProfile()) {
            <button
                type="button"
                [attr.aria-label]="'core.pictureof' | translate: { $a: avatar().name() }"
                (click)="avatar().gotoProfile($event)"
            >
                <ng-container [ngTemplateOutlet]="picture" />
            </button>
        } @else {
            <ng-container [ngTemplateOutlet]="picture" />
        }
        <ng-template #picture>
            @if (avatar().avatarUrl(); as url) {
                <img core-external-content [src]="url" [siteId]="avatar().siteId" alt="" (error)="replacePicture($event)" />
            } @else {
                <img [src]="defaultPicture" alt="" />
            }
        </ng-template>
        @if (avatar().isOnline()) {
            <span class="contact-status online" role="img" [attr.aria-label]="'core.online' | translate"></span>
        }
        @if (avatar().extraIcon(); as icon) {
            <img class="core-avatar-extra-icon" [src]="icon" alt="" />
        }
    `,
    styleUrl: './picture.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreExternalContentDirective, NgTemplateOutlet, TranslatePipe],
})
export class CoreUserAvatarPictureComponent {
    readonly avatar = input.required<CoreUserAvatarComponent>();

    protected readonly defaultPicture = DEFAULT_PICTURE;
    protected readonly replacePicture = replacePicture;
}
