import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';

import { AddonBlogEntriesComponent } from '../../components/entries/entries';

/** What people wrote on the site, or the part of it that the page was opened for. */
@Component({
    selector: 'page-addon-blog-entries',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ (isOfSite() ? 'addon.blog.siteblogheading' : 'addon.blog.blogentries') | translate }}</ion-title>
            </ion-toolbar>
        </ion-header>
        <addon-blog-entries
            [userId]="userId()"
            [courseId]="courseId()"
            [cmId]="cmId()"
            [entryId]="entryId()"
            [groupId]="groupId()"
            [tagId]="tagId()"
        />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonBlogEntriesComponent, CoreBackButtonComponent, IonButtons, IonHeader, IonTitle, IonToolbar, TranslatePipe],
})
export class AddonBlogEntriesPage {
    readonly userId = input<number>();
    readonly courseId = input<number>();
    readonly cmId = input<number>();
    readonly entryId = input<number>();
    readonly groupId = input<number>();
    readonly tagId = input<number>();

    protected readonly isOfSite = computed(
        () => ![this.userId(), this.courseId(), this.cmId(), this.entryId(), this.groupId(), this.tagId()].some(Boolean),
    );
}
