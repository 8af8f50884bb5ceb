import { inject, Injector, Service } from '@angular/core';

import { CoreCommentsProvider } from '@core/comments/providers/comments';

import type { AddonModAssignSubmissionHandler } from '../../../classes/submission-handler';
import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '../../../providers/records';
import { getCommentArea } from '../comment-area';

/** Comments of students and graders on a submission. They are no part of what is handed in, so they never keep it from being edited. */
@Service()
export class AddonModAssignSubmissionCommentsHandler implements AddonModAssignSubmissionHandler {
    readonly name = 'AddonModAssignSubmissionCommentsHandler';
    readonly type = 'comments';

    private readonly comments = inject(CoreCommentsProvider);

    isEnabled(): boolean {
        return true;
    }

    isEnabledForEdit(): boolean {
        return true;
    }

    canEditOffline(): boolean {
        return true;
    }

    getComponent(_injector: Injector, _plugin: AddonModAssignPlugin, edit?: boolean) {
        return edit ? undefined : import('../components/comments').then((m) => m.AddonModAssignSubmissionCommentsComponent);
    }

    /** Older sites give no comments of submissions. */
    async prefetch(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        _plugin: AddonModAssignPlugin,
        siteId?: string,
    ): Promise<void> {
        await this.comments.getComments(...getCommentArea(assign, submission), 0, siteId).catch(() => undefined);
    }
}
