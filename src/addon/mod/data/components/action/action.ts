import { ChangeDetectionStrategy, Component, ElementRef, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreCommentsCommentsComponent } from '@core/comments/components/comments/comments';
import { CoreTagListComponent } from '@core/tag/components/list/list';
import { CoreUserLinkDirective } from '@directives/user-link';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModDataHelperProvider } from '../../providers/data-helper';
import type { AddonModDataDatabase, AddonModDataEntry } from '../../providers/records';
import { AddonModDataTemplateComponent } from '../template/template';
import { AddonModDataUserPictureComponent } from './user-picture';

/** What can be done with an entry, or is told of it, where a template says so. */
@Component({
    selector: 'addon-mod-data-action',
    template: `
        @switch (action()) {
            @case ('more') {
                <button type="button" (click)="open()?.()">
                    <core-icon name="expand-outline" [label]="'addon.mod_data.more' | translate" />
                </button>
            }
            @case ('user') {
                <a href="#" core-user-link [userId]="entry().userid" [courseId]="courseId()" dir="auto">{{ entry().fullname }}</a>
            }
            @case ('userpicture') {
                <addon-mod-data-user-picture [userId]="entry().userid" [fullname]="entry().fullname" [courseId]="courseId()" />
            }
            @case ('tags') {
                <core-tag-list [tags]="entry().tags ?? []" />
            }
            @case ('edit') {
                <button type="button" (click)="edit()">
                    <core-icon name="pencil-outline" [label]="'core.edit' | translate" />
                </button>
            }
            @case ('delete') {
                @if (entry().deleted) {
                    <button type="button" (click)="undoDelete()">
                        <core-icon name="undo" [label]="'addon.mod_data.undodelete' | translate" />
                    </button>
                } @else {
                    <button type="button" (click)="delete()">
                        <core-icon name="trash-outline" [label]="'core.delete' | translate" />
                    </button>
                }
            }
            @case ('approve') {
                <button type="button" (click)="approve(true)">
                    <core-icon name="checkmark-circle-outline" aria-hidden="true" />
                    <!-- In words, so that what waits stands out in a list. -->
                    {{ 'addon.mod_data.approve' | translate }}
                </button>
            }
            @case ('disapprove') {
                <button type="button" (click)="approve(false)">
                    <core-icon name="arrow-undo-outline" [label]="'addon.mod_data.disapprove' | translate" />
                </button>
            }
            @case ('comments') {
                <core-comments
                    contextLevel="module"
                    [instanceId]="database().coursemodule"
                    component="mod_data"
                    [itemId]="entry().id"
                    area="database_entry"
                    [courseId]="courseId()"
                />
            }
        }
    `,
    styleUrl: './action.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModDataUserPictureComponent,
        CoreCommentsCommentsComponent,
        CoreIconComponent,
        CoreTagListComponent,
        CoreUserLinkDirective,
        TranslatePipe,
    ],
})
export class AddonModDataActionComponent {
    readonly action = input.required<string>();
    readonly entry = input.required<AddonModDataEntry>();
    readonly database = input.required<AddonModDataDatabase>();
    readonly courseId = input.required<number>();
    /** Opens the entry. */
    readonly open = input<() => void>();

    private readonly helper = inject(AddonModDataHelperProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly template = inject(AddonModDataTemplateComponent, { optional: true });
    private readonly getNav = injectOpeningNav();
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    protected edit(): void {
        void this.getNav()?.push('AddonModDataEditPage', {
            cmId: this.database().coursemodule,
            courseId: this.courseId(),
            entryId: this.entry().id,
        });
    }

    protected delete(): void {
        void this.helper.showDeleteEntryModal(this.database().id, this.entry().id, this.courseId(), this.siteId);
    }

    protected async undoDelete(): Promise<void> {
        try {
            await this.helper.undoDelete(this.database().id, this.entry().id, this.siteId);
        } catch (error) {
            this.screen.showError(error, 'core.unexpectederror');
        }
    }

    protected approve(approve: boolean): void {
        if (approve) {
            // Whoever looks through a list goes on there. This entry is drawn anew.
            this.template?.goToNext(this.host);
        }
        const { id, hasOffline, timeonsite, timemodified } = this.entry();
        const shown = hasOffline ? timeonsite : timemodified;
        void this.helper.approveOrDisapproveEntry(this.database().id, id, approve, this.courseId(), this.siteId, shown);
    }
}
