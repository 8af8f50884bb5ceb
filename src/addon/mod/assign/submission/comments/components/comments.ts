import { ChangeDetectionStrategy, Component, inject, viewChild } from '@angular/core';

import { CoreCommentsCommentsComponent } from '@core/comments/components/comments/comments';
import { CoreCommentsProvider } from '@core/comments/providers/comments';

import { AddonModAssignSubmissionPluginComponent } from '../../../classes/submission-plugin-component';
import { AddonModAssignPluginContentsComponent } from '../../../components/plugin-contents/plugin-contents';
import { getCommentArea } from '../comment-area';

/** How many comments a submission has. A tap shows them. */
@Component({
    selector: 'addon-mod-assign-submission-comments',
    template: `
        @if (commentsEnabled && submission().id) {
            <addon-mod-assign-plugin-contents [assign]="assign()" [name]="plugin().name" (click)="showComments($event)">
                <core-comments
                    contextLevel="module"
                    [instanceId]="assign().cmid"
                    component="assignsubmission_comments"
                    [itemId]="submission().id"
                    area="submission_comments"
                    [title]="plugin().name"
                    [courseId]="assign().course"
                />
            </addon-mod-assign-plugin-contents>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModAssignPluginContentsComponent, CoreCommentsCommentsComponent],
})
export class AddonModAssignSubmissionCommentsComponent extends AddonModAssignSubmissionPluginComponent {
    private readonly comments = inject(CoreCommentsProvider);
    private readonly counter = viewChild(CoreCommentsCommentsComponent);

    protected readonly commentsEnabled = !this.comments.areCommentsDisabledInSite();

    override invalidate(): Promise<void> {
        return this.comments.invalidateCommentsData(...getCommentArea(this.assign(), this.submission()));
    }

    protected showComments(event: Event): void {
        this.counter()?.openComments(event);
    }
}
