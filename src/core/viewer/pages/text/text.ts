import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreFilesComponent } from '@components/files/files';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSExternalFile } from '@providers/ws';
import { readFlag } from '@singletons/flag';

/** Shows a long text by itself. */
@Component({
    selector: 'page-core-viewer-text',
    templateUrl: './text.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreFilesComponent,
        CoreFormatTextDirective,
        CoreHeaderComponent,
        CoreIconComponent,
        IonButton,
        IonContent,
        IonFooter,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreViewerTextPage {
    readonly title = input('');
    /** HTML. */
    readonly content = input('');
    readonly component = input<string>();
    readonly componentId = input<string | number>();
    readonly files = input<CoreWSExternalFile[]>();
    readonly filter = input<unknown>();
    readonly wsNotFiltered = input<unknown>();
    readonly contextLevel = input<string>();
    readonly instanceId = input<number>();
    readonly courseId = input<number>();
    readonly displayCopyButton = input(false, { transform: readFlag });
    /** What the button copies, where that is not the content as it stands. */
    readonly textToCopy = input<string>();

    private readonly modal = inject(CoreModalRef, { optional: true });
    private readonly utils = inject(CoreUtilsProvider);

    protected closeModal(): void {
        void this.modal?.dismiss();
    }

    protected copyText(): void {
        void this.utils.copyToClipboard(this.textToCopy() ?? this.content());
    }
}
