import { ChangeDetectionStrategy, Component, computed, inject, input, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonModForumWritingComponent } from '../../components/writing/writing';
import { AddonModForumHelperProvider } from '../../providers/forum-helper';
import { AddonModForumData, AddonModForumPost } from '../../providers/records';

/** Changes a post that the site has. It stays open until the site has taken the change, and hands back whether it did. */
@Component({
    selector: 'page-addon-mod-forum-edit-post',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start">
                    <ion-button (click)="modal.dismiss()">{{ 'core.cancel' | translate }}</ion-button>
                </ion-buttons>
                <ion-title>{{ 'addon.mod_forum.yourreply' | translate }}</ion-title>
                <ion-buttons slot="end">
                    <ion-button color="primary" (click)="save()">{{ 'core.save' | translate }}</ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <addon-mod-forum-writing
                class="core-form"
                [forum]="forum()"
                [start]="start()"
                [draft]="{ edit: post().id }"
                [allowOffline]="false"
            />
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModForumWritingComponent, IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar, TranslatePipe],
})
export class AddonModForumEditPostPage {
    readonly post = input.required<AddonModForumPost>();
    readonly forum = input.required<AddonModForumData>();

    readonly modal = inject<CoreModalRef<boolean>>(CoreModalRef);

    protected readonly start = computed(() => {
        const { subject, message, attachments = [] } = this.post();

        return { subject, message, files: attachments };
    });

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly helper = inject(AddonModForumHelperProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly writing = viewChild.required(AddonModForumWritingComponent);

    ionViewCanLeave(): Promise<boolean> {
        return this.writing().canLeave();
    }

    protected async save(): Promise<void> {
        const writing = this.writing().getComplete();
        if (!writing) {
            return;
        }
        const loading = this.domUtils.showModalLoading('core.sending', true);
        try {
            await this.helper.updatePost(this.post(), writing, this.forum().id, this.siteId);
            this.writing().saved(true);
            await this.modal.dismiss(true);
        } catch (error) {
            this.screen.showError(error, 'addon.mod_forum.couldnotupdate');
        } finally {
            loading.dismiss();
        }
    }
}
