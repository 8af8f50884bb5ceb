import { FormControl, FormGroup } from '@angular/forms';

import type { AddonModDataFormValues } from './field-handler';

/** Gives a form what its fields hold at first. */
export function fillForm(form: FormGroup, values: AddonModDataFormValues): void {
    for (const [name, value] of Object.entries(values)) {
        const control = form.get(name);
        if (control) {
            control.reset(value);
        } else {
            form.addControl(name, new FormControl(value));
        }
    }
}
