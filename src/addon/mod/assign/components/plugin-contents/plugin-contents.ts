import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';

import { CoreFilesComponent } from '@components/files/files';
import type { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreAppProvider } from '@providers/app';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonModAssignProvider } from '../../providers/assign';
import type { AddonModAssignAssign } from '../../providers/records';

/** A named part of a submission or of the feedback to it: a text, files, and what stands inside the element. */
@Component({
    selector: 'addon-mod-assign-plugin-contents',
    template: `
        <section>
            <h3 dir="auto">{{ name() }}</h3>
            @if (note()) {
                <p class="core-quiet">{{ note() }}</p>
            }
            @if (hasText()) {
                <core-format-text
                    [text]="text()"
                    [component]="component"
                    [componentId]="assign().cmid"
                    [maxHeight]="app.isWide() ? 0 : 80"
                    [fullOnClick]="!app.isWide()"
                    [fullTitle]="name()"
                    [wsNotFiltered]="isOwnWriting()"
                    contextLevel="module"
                    [contextInstanceId]="assign().cmid"
                    [courseId]="assign().course"
                />
            }
            @if (files().length) {
                <core-files [files]="files()" [component]="component" [componentId]="assign().cmid" [alwaysDownload]="true" />
            }
            <ng-content />
        </section>
    `,
    styles: `
        section {
            margin: var(--core-space-6) 0 0;
            overflow-wrap: anywhere;
        }

        h3 {
            margin: 0 0 var(--core-space-1);
            font-size: 1.125rem;
            font-weight: 700;
        }

        p {
            margin: 0 0 var(--core-space-2);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFilesComponent, CoreFormatTextDirective],
})
export class AddonModAssignPluginContentsComponent {
    readonly assign = input.required<AddonModAssignAssign>();
    readonly name = input.required<string>();
    /** A word on what follows. */
    readonly note = input('');
    /** HTML. */
    readonly text = input('');
    readonly files = input<readonly CoreAttachment[]>([]);
    /** Whether the text was written on this device, and the site has not filtered it yet. */
    readonly isOwnWriting = input(false);

    protected readonly component = AddonModAssignProvider.COMPONENT;
    protected readonly hasText = computed(() => !this.textUtils.htmlIsBlank(this.text()));

    /** In a wide window the text stands there whole: a grader reads on in it while writing beside it. */
    protected readonly app = inject(CoreAppProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
}
