import { ChangeDetectionStrategy, Component, ElementRef, inject, signal, viewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreComponentsModule } from '@components/components.module';
import { CoreDirectivesModule } from '@directives/directives.module';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** A text that is written, left, found again as a draft, and saved. */
@Component({
    selector: 'page-core-examples-writing',
    templateUrl: './writing.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreComponentsModule,
        CoreDirectivesModule,
        CoreEditorComponentsModule,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class CoreExamplesWritingPage {
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly formElement = viewChild.required<ElementRef<HTMLFormElement>>('formElement');

    protected readonly saved = signal(
        `<p>Leaves are green: <a href="https://example.org/">read more</a>.</p>
        <p><img src="${this.site?.getInfo()?.userpictureurl}" alt="A picture of the site" width="120"></p>`,
    );
    protected readonly form = new FormGroup({ text: new FormControl(this.saved()) });

    protected save(): void {
        this.saved.set(this.form.value.text ?? '');
        this.dom.triggerFormSubmittedEvent(this.formElement(), true, this.site?.getId());
    }
}
