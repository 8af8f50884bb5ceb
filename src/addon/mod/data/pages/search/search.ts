import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { fillForm } from '../../classes/edit-form';
import type { AddonModDataEntryTemplate } from '../../classes/entry-template';
import { AddonModDataFormValues, toText } from '../../classes/field-handler';
import { AddonModDataTemplateComponent } from '../../components/template/template';
import { AddonModDataFieldsDelegate } from '../../providers/fields-delegate';
import type { AddonModDataDatabase, AddonModDataField, AddonModDataSearch } from '../../providers/records';
import { AddonModDataTemplates } from '../../providers/templates';

/** What entries can be sorted by besides their fields. */
const SORTS = [
    { id: 0, name: 'addon.mod_data.timeadded' },
    { id: -4, name: 'addon.mod_data.timemodified' },
    { id: -1, name: 'addon.mod_data.authorfirstname' },
    { id: -2, name: 'addon.mod_data.authorlastname' },
];

/** Asks what people look for in a database, and in which order they want it. */
@Component({
    selector: 'page-addon-mod-data-search',
    templateUrl: './search.html',
    styles: '.addon-mod-data-kinds { display: flex; gap: var(--core-space-2); }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModDataTemplateComponent, CoreHeaderComponent, IonButton, IonContent, ReactiveFormsModule, TranslatePipe],
})
export class AddonModDataSearchPage implements OnInit {
    readonly search = input.required<AddonModDataSearch>();
    readonly fields = input.required<AddonModDataField[]>();
    readonly database = input.required<AddonModDataDatabase>();

    readonly modal = inject<CoreModalRef<AddonModDataSearch>>(CoreModalRef);

    private readonly delegate = inject(AddonModDataFieldsDelegate);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly templates = inject(AddonModDataTemplates);

    protected readonly isAdvanced = signal(false);
    protected readonly template = signal<AddonModDataEntryTemplate<object> | undefined>(undefined);
    protected readonly entries = [{}];
    protected readonly sorts = computed(() => {
        const fields = this.fields().map(({ id, name }) => ({ id, name, isField: true }));

        return [...fields, ...SORTS.map((sort) => ({ ...sort, isField: false }))];
    });
    protected readonly form = new FormGroup({
        text: new FormControl('', { nonNullable: true }),
        sortBy: new FormControl(0, { nonNullable: true }),
        sortDirection: new FormControl<'ASC' | 'DESC'>('DESC', { nonNullable: true }),
    });

    async ngOnInit(): Promise<void> {
        const { text, sortBy, sortDirection, advanced, searchingAdvanced } = this.search();
        const before: AddonModDataFormValues = Object.fromEntries(
            advanced.map(({ name, value }) => [name, value === '' ? '' : (JSON.parse(value) as unknown)]),
        );
        this.form.setValue({ text, sortBy, sortDirection });
        fillForm(this.form, { firstname: before['firstname'] ?? '', lastname: before['lastname'] ?? '' });
        const fields = this.fields();
        fields.forEach((field) => fillForm(this.form, this.delegate.getFieldHandler(field).getSearchFormValues(field, before)));
        this.isAdvanced.set(searchingAdvanced);
        this.template.set(
            await this.templates.forSearch({
                database: this.database(),
                fields,
                form: this.form,
                entryId: 0,
                getFiles: () => [],
                getError: () => undefined,
            }),
        );
    }

    protected close(): void {
        this.domUtils.triggerFormCancelledEvent(this.formElement(), this.siteId);
        void this.modal.dismiss();
    }

    protected searchEntries(event: Event): void {
        event.preventDefault();
        event.stopPropagation();
        const values: AddonModDataFormValues = this.form.getRawValue();
        const { text, sortBy, sortDirection } = this.form.getRawValue();
        const searchingAdvanced = this.isAdvanced();
        this.domUtils.triggerFormSubmittedEvent(this.formElement(), false, this.siteId);
        void this.modal.dismiss({
            text: searchingAdvanced ? this.search().text : text.trim(),
            advanced: searchingAdvanced ? this.readCriteria(values) : this.search().advanced,
            searchingAdvanced,
            sortBy: Number(sortBy),
            sortDirection,
        });
    }

    private readCriteria(values: AddonModDataFormValues) {
        const criteria = this.fields().map((field) => this.delegate.getFieldHandler(field).getFieldSearchData(field, values));
        const names = ['firstname', 'lastname']
            .map((name) => [name, toText(values[name]).trim()] as const)
            .filter(([, value]) => value);

        return [...criteria.flatMap((entry) => Object.entries(entry)), ...names].map(([name, value]) => ({
            name,
            value: JSON.stringify(value),
        }));
    }
}
