import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';

import { AddonBlogEntriesComponent } from '../../components/entries/entries';

/** What people wrote on the site, or the part of it that the page was opened for. */
@Component({
    selector: 'page-addon-blog-entries',
    template: `
        <core-header [heading]="(isOfSite() ? 'addon.blog.siteblogheading' : 'addon.blog.blogentries') | translate" />
        <addon-blog-entries
            [userId]="userId()"
            [courseId]="courseId()"
            [cmId]="cmId()"
            [entryId]="entryId()"
            [groupId]="groupId()"
            [tagId]="tagId()"
        />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonBlogEntriesComponent, CoreHeaderComponent, TranslatePipe],
})
export class AddonBlogEntriesPage {
    readonly userId = input<number>();
    readonly courseId = input<number>();
    readonly cmId = input<number>();
    readonly entryId = input<number>();
    readonly groupId = input<number>();
    readonly tagId = input<number>();

    protected readonly isOfSite = computed(
        () => ![this.userId(), this.courseId(), this.cmId(), this.entryId(), this.groupId(), this.tagId()].some(Boolean),
    );
}
