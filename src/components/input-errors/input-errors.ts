import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import type { AbstractControl } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';
import { of, startWith, switchMap } from 'rxjs';

/** Texts for the errors of a form field, by the name of the error. */
export type CoreInputErrorsMessages = Record<string, string>;

/** Texts for errors that the form gives none for, by their names. */
const DEFAULT_KEYS: Record<string, string> = {
    required: 'core.required',
    email: 'core.login.invalidemail',
    date: 'core.login.invaliddate',
    datetime: 'core.login.invaliddate',
    datetimelocal: 'core.login.invaliddate',
    time: 'core.login.invalidtime',
    url: 'core.login.invalidurl',
    max: 'core.login.invalidvaluemax',
    min: 'core.login.invalidvaluemin',
};

/** Says below a field of a form what is wrong with it. */
@Component({
    selector: 'core-input-errors',
    template: `
        @if (errors().length || errorText()) {
            <div class="core-input-error-container" role="alert">
                @for (error of errors(); track error) {
                    <div class="core-input-error">{{ error }}</div>
                }
                @if (errorText()) {
                    <div class="core-input-error" aria-live="assertive">{{ errorText() }}</div>
                }
            </div>
        }
    `,
    styles: `
        .core-input-error {
            color: var(--ion-color-danger);
            font-size: 0.875rem;
            line-height: 1.4;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreInputErrorsComponent {
    readonly control = input<AbstractControl | null>();
    readonly errorMessages = input<CoreInputErrorsMessages>();
    /** Another error, such as one that the site gave. */
    readonly errorText = input<string>();

    protected readonly errors = computed(() => {
        this.changes();
        const control = this.control();

        return control?.dirty && control.invalid ? this.describe(control) : [];
    });

    private readonly translate = inject(TranslateService);
    private readonly changes = toSignal(
        toObservable(this.control).pipe(switchMap((control) => control?.events.pipe(startWith(undefined)) ?? of(undefined))),
        // Each event is news, whatever it carries.
        { equal: () => false },
    );

    private describe(control: AbstractControl): string[] {
        const messages = this.errorMessages() ?? {};
        const names = new Set([...Object.keys(messages), ...Object.keys(DEFAULT_KEYS)]);

        return [...names]
            .filter((name) => control.hasError(name))
            .map((name) => {
                const limit = (control.getError(name) as Record<string, unknown> | undefined)?.[name];

                return messages[name] || this.translate.instant(DEFAULT_KEYS[name], { $a: limit });
            });
    }
}
