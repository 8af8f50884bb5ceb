import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreGroupInfo } from '@core/course/providers/groups';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** Lets the user choose whose work is shown, where an activity has groups. */
@Component({
    selector: 'core-group-choice',
    template: `
        @if (info()?.groups?.length) {
            <div class="core-field">
                <label [for]="id">{{
                    (info()!.separateGroups ? 'core.groupsseparate' : 'core.groupsvisible') | translate
                }}</label>
                <select [id]="id" (change)="choose.emit(+$any($event.target).value)">
                    @for (group of info()!.groups; track group.id) {
                        <option [value]="group.id" [selected]="group.id === groupId()">{{ group.name }}</option>
                    }
                </select>
            </div>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class CoreGroupChoiceComponent {
    readonly info = input<CoreGroupInfo>();
    /** The chosen group; 0 for all participants. */
    readonly groupId = input(0);
    readonly choose = output<number>();

    protected readonly id = `core-group-choice-${inject(CoreUtilsProvider).getUniqueId('CoreGroupChoiceComponent')}`;
}
