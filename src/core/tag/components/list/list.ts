import { ChangeDetectionStrategy, Component, input } from '@angular/core';

import { injectOpeningNav } from '@components/split-view/split-view-ref';

import { CoreTagItem } from '../../providers/tag';

/** Shows the tags of a thing. */
@Component({
    selector: 'core-tag-list',
    template: `
        @for (tag of tags(); track tag.id) {
            <button type="button" class="core-tag-list-tag" dir="auto" (click)="openTag(tag)">{{ tag.rawname }}</button>
        }
    `,
    styleUrl: './list.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreTagListComponent {
    readonly tags = input<CoreTagItem[]>([]);

    private readonly getNav = injectOpeningNav();

    openTag({ id, rawname, tagcollid, taginstancecontextid }: CoreTagItem): void {
        void this.getNav()?.push('CoreTagIndexPage', {
            tagId: id,
            tagName: rawname,
            collectionId: tagcollid,
            fromContextId: taginstancecontextid,
        });
    }
}
