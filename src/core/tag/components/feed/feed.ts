import { ChangeDetectionStrategy, Component, input, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreLinkDirective } from '@directives/link';

import { CoreTagFeedItem } from '../../providers/tag-helper';

/** Lists things that carry a tag. */
@Component({
    selector: 'core-tag-feed',
    template: `
        @for (item of items(); track $index) {
            <ion-item button [detail]="false" [href]="item.url" core-link [capture]="true">
                @if (item.avatarUrl && !missing().has(item.avatarUrl)) {
                    <ion-avatar slot="start">
                        <img core-external-content [src]="item.avatarUrl" alt="" (error)="leaveOut(item.avatarUrl)" />
                    </ion-avatar>
                } @else if (item.avatarUrl) {
                    <core-icon slot="start" name="person-circle-outline" />
                } @else if (item.iconUrl) {
                    <img slot="start" class="core-module-icon" core-external-content [src]="item.iconUrl" alt="" />
                }
                <ion-label class="ion-text-wrap">
                    <h2>{{ item.heading }}</h2>
                    @for (line of item.details; track $index) {
                        <p>{{ line }}</p>
                    }
                </ion-label>
            </ion-item>
        }
    `,
    styles: `
        .core-module-icon {
            width: 24px;
            height: 24px;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, CoreExternalContentDirective, CoreLinkDirective, IonAvatar, IonItem, IonLabel],
})
export class CoreTagFeedComponent {
    readonly items = input<CoreTagFeedItem[]>([]);

    /** Pictures of users that cannot be loaded. */
    protected readonly missing = signal<ReadonlySet<string>>(new Set());

    protected leaveOut(avatarUrl: string): void {
        this.missing.update((urls) => new Set([...urls, avatarUrl]));
    }
}
