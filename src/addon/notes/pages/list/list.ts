import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';

import { AddonNotesListComponent } from '../../components/list/list';

/** The notes about one user in a course. */
@Component({
    selector: 'page-addon-notes-list-page',
    template: `
        <core-header [heading]="'addon.notes.notes' | translate" />
        <addon-notes-list [courseId]="courseId()" [userId]="userId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonNotesListComponent, CoreHeaderComponent, TranslatePipe],
})
export class AddonNotesListPage {
    readonly courseId = input.required<number>();
    readonly userId = input<number>();
}
