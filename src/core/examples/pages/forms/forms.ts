import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreComponentsModule } from '@components/components.module';
import { CoreDirectivesModule } from '@directives/directives.module';

const chapters = ['Cells', 'Plants and how they live from the light of the sun', 'Animals'];

@Component({
    selector: 'page-core-examples-forms',
    templateUrl: './forms.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreComponentsModule,
        CoreDirectivesModule,
        IonButtons,
        IonContent,
        IonFooter,
        IonHeader,
        IonTitle,
        IonToolbar,
        ReactiveFormsModule,
    ],
})
export class CoreExamplesFormsPage {
    protected readonly form = new FormGroup({
        email: new FormControl('not an address', [Validators.required, Validators.email]),
        password: new FormControl('secret', Validators.required),
    });
    protected readonly messages = signal<string[]>([]);
    protected readonly chapters = chapters;
    protected readonly chapter = signal(chapters[1]);
    protected readonly siteId = signal('');

    constructor() {
        this.form.markAllAsTouched();
        this.form.controls.email.markAsDirty();
    }

    protected neighbour(step: number): string | undefined {
        return chapters[chapters.indexOf(this.chapter()) + step];
    }
}
