import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { AddonModWorkshopAssessmentStrategyComponentBase } from '../../../classes/strategy-component';
import { AddonModWorkshopCriterionComponent } from '../../../components/criterion/criterion';

/** Reviewers write something about each criterion, and give no grade. */
@Component({
    selector: 'addon-mod-workshop-assessment-strategy-comments',
    template: `
        @for (field of criteria(); track field.number) {
            @let index = field.number - 1;
            @let value = selectedValues()[index];
            <addon-mod-workshop-criterion
                [form]="this"
                [field]="field"
                [value]="value"
                [commentLabel]="
                    'addon.mod_workshop_assessment_comments.dimensioncommentfor' | translate: { $a: field['dimtitle'] }
                "
                [isCommentRequired]="true"
                [commentError]="fieldErrors()['peercomment_' + index]"
            ></addon-mod-workshop-criterion>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModWorkshopCriterionComponent, TranslatePipe],
})
export class AddonModWorkshopAssessmentStrategyCommentsComponent extends AddonModWorkshopAssessmentStrategyComponentBase {}
