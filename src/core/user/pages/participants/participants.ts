import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';

import { CoreUserParticipantsComponent } from '../../components/participants/participants';

/** Who takes part in a course, where the course itself cannot be shown. */
@Component({
    selector: 'page-core-user-participants',
    template: `
        <core-header [heading]="'core.user.participants' | translate" />
        <core-user-participants [courseId]="courseId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHeaderComponent, CoreUserParticipantsComponent, TranslatePipe],
})
export class CoreUserParticipantsPage {
    readonly courseId = input.required<number>();
}
