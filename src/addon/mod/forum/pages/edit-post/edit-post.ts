import { ChangeDetectionStrategy, Component, effect, inject, input, OnInit, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { FIELDS } from '@core/editor/components/rich-text-editor/rich-text-editor';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreModalRef } from '@navigation/modals';
import { CorePageContent } from '@navigation/page-content';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonModForumWritingComponent } from '../../components/writing/writing';
import { AddonModForumHelperProvider, AddonModForumOriginal } from '../../providers/forum-helper';
import { AddonModForumData, AddonModForumPost } from '../../providers/records';

/** Changes a post that the site has. It stays open until the site has taken the change, unless people leave it before. */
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
                    @if (content.value()) {
                        <ion-button color="primary" [disabled]="writing()?.isSaving()" (click)="save()">
                            {{ 'core.savechanges' | translate }}
                        </ion-button>
                    }
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <core-loading [hideUntil]="content.isLoaded()">
                @if (content.value(); as original) {
                    <addon-mod-forum-writing
                        class="core-form"
                        [forum]="forum()"
                        [start]="original"
                        [draft]="{ edit: post().id }"
                        [allowOffline]="false"
                    />
                } @else {
                    <core-load-error [message]="content.loadError()" (retry)="$event(content.load())" />
                }
            </core-loading>
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModForumWritingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModForumEditPostPage implements OnInit {
    readonly post = input.required<AddonModForumPost>();
    readonly forum = input.required<AddonModForumData>();
    /** Called once the site has taken the change. */
    readonly changed = input.required<() => unknown>();

    readonly modal = inject(CoreModalRef);

    protected readonly content: CorePageContent<AddonModForumOriginal> = new CorePageContent(
        // What the form was opened with stays its ground.
        async () => this.content.value() ?? this.helper.getOriginal(this.post(), this.forum().cmid, this.siteId),
    );

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly helper = inject(AddonModForumHelperProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly translate = inject(TranslateService);
    protected readonly writing = viewChild(AddonModForumWritingComponent);

    constructor() {
        effect(() => {
            const writing = this.writing();
            // Whoever is quick is writing the subject already.
            void this.modal.entered.then(() => document.activeElement?.matches(FIELDS) || writing?.focus());
        });
    }

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    protected async save(): Promise<void> {
        const [form, original] = [this.writing(), this.content.value()];
        if (!original || !form || !(await form.getComplete())) {
            return;
        }
        await form.send({
            send: async () => {
                // What nobody touched goes back as it came, or not at all.
                await this.helper.updatePost(this.post(), original, form.getWriting(), this.forum(), this.siteId, () =>
                    this.domUtils.showConfirm(
                        this.translate.instant('core.areyousure'),
                        this.translate.instant('core.course.warningmanualcompletionmodified'),
                    ),
                );

                return true;
            },
            showResult: () => {
                this.changed()();

                return this.modal.dismiss();
            },
            errorMessage: 'addon.mod_forum.couldnotupdate',
        });
    }
}
