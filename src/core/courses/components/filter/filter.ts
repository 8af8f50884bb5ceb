import { ChangeDetectionStrategy, Component, ElementRef, model, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';

/** A field that filters the user's courses with each key. */
@Component({
    selector: 'core-courses-filter',
    template: `
        <label class="core-search-field">
            <core-icon name="search" />
            <input
                #field
                type="search"
                autocomplete="off"
                enterkeyhint="done"
                [value]="text()"
                [placeholder]="'core.courses.filtermycourses' | translate"
                (input)="text.set(field.value)"
                (keydown.enter)="field.blur()"
            />
            @if (text()) {
                <button type="button" [attr.aria-label]="'core.clearsearch' | translate" (click)="clear()">
                    <core-icon name="close-circle" />
                </button>
            }
        </label>
    `,
    styleUrl: './filter.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, TranslatePipe],
})
export class CoreCoursesFilterComponent {
    readonly text = model('');

    private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');

    focus(): void {
        this.field().nativeElement.focus();
    }

    protected clear(): void {
        this.text.set('');
        this.focus();
    }
}
