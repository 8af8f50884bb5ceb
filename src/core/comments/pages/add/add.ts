import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';

import { CoreRemarkFormComponent } from '@core/editor/components/remark-form/remark-form';
import { CoreModalRef } from '@navigation/modals';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreWorkUnderWay } from '@providers/sync/under-way';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreCommentsProvider } from '../../providers/comments';
import type { CoreCommentsComment } from '../../providers/records';
import { CoreCommentsSyncProvider } from '../../providers/sync';

/** Writes a comment, or changes the one that waits. The modal gives what the site made of it, false if it is kept for later. */
@Component({
    selector: 'page-core-comments-add',
    template: `
        <core-remark-form
            heading="core.comments.addcomment"
            placeholder="core.comments.addcomment"
            saveText="core.comments.savecomment"
            [draft]="draft()"
            [start]="content()"
            [send]="addComment"
            (sent)="close($event)"
            (closed)="closeModal()"
        />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreRemarkFormComponent],
})
export class CoreCommentsAddPage {
    readonly contextLevel = input.required<string>();
    readonly instanceId = input.required<number>();
    readonly componentName = input.required<string>();
    readonly itemId = input.required<number>();
    readonly area = input('');
    readonly content = input('');

    protected readonly draft = computed(() => ({
        contextLevel: this.contextLevel(),
        contextInstanceId: this.instanceId(),
        elementId: 'comment',
        extraParams: { component: this.componentName(), item: this.itemId(), area: this.area() },
    }));

    readonly modal = inject<CoreModalRef<{ comments: CoreCommentsComment[] | false }>>(CoreModalRef);
    private readonly comments = inject(CoreCommentsProvider);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private added: CoreCommentsComment[] | false = false;

    protected readonly addComment = async (text: string, draft: CoreOutboxDraft): Promise<boolean> => {
        this.added = await this.comments.addComment(
            text,
            this.contextLevel(),
            this.instanceId(),
            this.componentName(),
            this.itemId(),
            this.area(),
            this.siteId,
            draft,
        );

        return this.added !== false;
    };

    protected async close(isSent: boolean): Promise<void> {
        await this.modal.dismiss({ comments: this.added });
        const kept = this.underWay.tell('core.datastoredoffline', CoreCommentsSyncProvider.COMPONENT);
        this.domUtils.showToast(isSent ? 'core.comments.eventcommentcreated' : kept, true, 3000);
    }

    protected closeModal(): void {
        void this.modal.dismiss();
    }
}
