import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { promiseWorks } from '@providers/utils/promises';

import { NEWER_TEXT } from '../../providers/drafts';

/** Offers what was written in a field before its text changed on the site. */
@Component({
    selector: 'core-editor-aside',
    template: `
        <span>{{ (drafts().isOlder?.() ? NEWER_TEXT : 'core.draftkept') | translate }}</span>
        <ion-button fill="clear" (click)="drafts().takeAside()">{{ 'core.show' | translate }}</ion-button>
        <ion-button fill="clear" (click)="discard()">{{ 'core.discard' | translate }}</ion-button>
    `,
    styles: `
        :host {
            display: flex;
            flex-wrap: wrap;
            align-items: center;
            font-size: 0.875rem;
        }

        span {
            flex: 1 1 12em;
            padding-block: var(--core-space-2);
        }
    `,
    host: { role: 'status' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonButton, TranslatePipe],
})
export class CoreEditorAsideComponent {
    readonly drafts = input.required<{ takeAside(): unknown; forgetAside(): unknown; isOlder?(): boolean }>();
    protected readonly NEWER_TEXT = NEWER_TEXT;

    private readonly domUtils = inject(CoreDomUtilsProvider);

    protected async discard(): Promise<void> {
        if (await promiseWorks(this.domUtils.showDeleteConfirm())) {
            this.drafts().forgetAside();
        }
    }
}
