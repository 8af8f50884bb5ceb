import { ChangeDetectionStrategy, Component } from '@angular/core';

import { CoreQuestionPartComponent } from '@core/question/classes/question-component';

/** Tells the site, with the answers around it, that something was seen. */
@Component({
    selector: 'addon-qbehaviour-informationitem',
    template: `
        @if (question().behaviourSeenInput; as seen) {
            <input type="hidden" [name]="seen.name" [value]="seen.value" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AddonQbehaviourInformationItemComponent extends CoreQuestionPartComponent {}
