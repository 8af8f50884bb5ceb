/*
 * Holds the sample data of a page that shows form fields with their errors, a list of messages and
 * the way from one chapter to the next. The form begins with an invalid address and is marked as
 * used at once, so its errors can show without any typing.
 */
import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';

import { CoreComponentsModule } from '@components/components.module';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreDirectivesModule } from '@directives/directives.module';

const chapters = ['Cells', 'Plants and how they live from the light of the sun', 'Animals'];

@Component({
    selector: 'page-core-examples-forms',
    templateUrl: './forms.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreComponentsModule, CoreDirectivesModule, CoreHeaderComponent, IonContent, IonFooter, ReactiveFormsModule],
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
        // The validators alone already make the address invalid; these marks add the state a field
        // has once the user has changed and left it.
        this.form.markAllAsTouched();
        this.form.controls.email.markAsDirty();
    }

    /**
     * From the middle chapter a step of -1 gives 'Cells' and a step of 1 gives 'Animals'. Beyond
     * either end the index is -1 or 3, where the array holds nothing, so the result is undefined.
     */
    protected neighbour(step: number): string | undefined {
        return chapters[chapters.indexOf(this.chapter()) + step];
    }
}
