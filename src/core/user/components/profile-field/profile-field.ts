import { ChangeDetectionStrategy, Component, inject, Injector, input, OnInit, signal } from '@angular/core';
import { FormGroup } from '@angular/forms';

import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreUtilsProvider } from '@providers/utils/utils';

import {
    CoreUserProfileField,
    CoreUserProfileFieldComponentType,
    CoreUserProfileFieldDelegate,
} from '../../providers/profile-field-delegate';

/** Shows or edits one custom profile field, with the component of its type. */
@Component({
    selector: 'core-user-profile-field',
    template: '<core-dynamic-component [component]="componentClass()" [data]="data" />',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreDynamicComponent],
})
export class CoreUserProfileFieldComponent implements OnInit {
    readonly field = input<CoreUserProfileField>();
    /** Whether the field stands in the form for a new account. */
    readonly signup = input<unknown>(false);
    readonly edit = input<unknown>(false);
    /** The form that the field's control joins. */
    readonly form = input<FormGroup>();
    readonly registerAuth = input<string>();
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();
    readonly courseId = input<number>();

    protected readonly componentClass = signal<CoreUserProfileFieldComponentType | undefined>(undefined);
    protected data: Record<string, unknown> = {};

    private readonly injector = inject(Injector);
    private readonly delegate = inject(CoreUserProfileFieldDelegate);
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        const field = this.field();
        if (!field) {
            return;
        }

        const isTrue = (value: unknown) => value === '' || this.utils.isTrueOrOne(value);
        const signup = isTrue(this.signup());
        const edit = isTrue(this.edit());
        const component = await this.delegate.getComponent(this.injector, field, signup);
        this.data = {
            field,
            edit,
            contextLevel: this.contextLevel(),
            contextInstanceId: this.contextInstanceId(),
            courseId: this.courseId(),
            ...(edit && {
                signup,
                // Who signs up gives it its value, and may have to.
                disabled: !signup && isTrue(field.locked ?? false),
                form: this.form(),
                registerAuth: this.registerAuth(),
            }),
        };
        this.componentClass.set(component);
    }
}
