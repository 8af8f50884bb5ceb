import { computed, Directive, inject, Injector, input, Signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import type { FormControl, FormGroup } from '@angular/forms';

import type { CoreEditorDraftIdentity } from '@core/editor/classes/draft-keeper';
import type { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import { ID_PREFIX } from '@singletons/html/references';

import type { AddonModDataDatabase, AddonModDataEntryContent, AddonModDataField } from '../providers/records';
import { AddonModDataProvider } from '../providers/data';
import { getControlName, isRequired } from './field-handler';

/** Where a field stands: in the list of entries, in one entry, in the form for one, or in that of a search. */
export type AddonModDataFieldMode = 'list' | 'show' | 'edit' | 'search';

/** Base of what shows a field where a template names it. */
@Directive({ host: { '[class.core-field]': 'isForm()', '[class.addon-mod-data-required]': 'isRequired()' } })
export abstract class AddonModDataFieldPluginComponent {
    readonly mode = input.required<AddonModDataFieldMode>();
    readonly field = input.required<AddonModDataField>();
    readonly database = input<AddonModDataDatabase>();
    /** What the entry has of it. */
    readonly value = input<AddonModDataEntryContent>();
    /** 0 for a new one. */
    readonly entryId = input(0);
    /** What is wrong with what the user wrote. */
    readonly error = input<string>();
    /** The form around. */
    readonly form = input<FormGroup>();
    /** The files that the form has for this field, to be changed in place. */
    readonly files = input<CoreAttachment[]>([]);
    /** Opens the entry. */
    readonly open = input<() => void>();

    private readonly injector = inject(Injector);
    protected readonly component = AddonModDataProvider.COMPONENT;
    protected readonly isForm = computed(() => this.mode() === 'edit' || this.mode() === 'search');
    protected readonly isEdited = computed(() => this.mode() === 'edit');
    protected readonly isRequired = computed(() => this.isEdited() && isRequired(this.field()));
    /** Labels in templates refer to it. */
    protected readonly elementId = computed(() => `${ID_PREFIX}field_${this.field().id}`);

    /** Tells what is being written in a line of it from the rest. Nobody misses the words of a search. */
    protected readonly draft = computed(() => this.createDraft());

    protected createDraft(suffix = ''): CoreEditorDraftIdentity | undefined {
        return this.isEdited()
            ? {
                  contextLevel: 'module',
                  contextInstanceId: this.database()!.coursemodule,
                  elementId: getControlName(this.field(), suffix),
                  extraParams: { entry: this.entryId() },
              }
            : undefined;
    }

    protected getControl(suffix = ''): FormControl {
        return this.form()!.get(getControlName(this.field(), suffix)) as FormControl;
    }

    /** What the form has for the field. What was chosen before the app was stopped comes back once the field is drawn. */
    protected followControl<Value>(): Signal<Value> {
        const { valueChanges, value } = this.getControl();

        return toSignal<Value, Value>(valueChanges, { initialValue: value as Value, injector: this.injector });
    }
}
