import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreBlockBaseComponent } from '../../classes/base-block-component';

/** Shows a block as the site rendered it. */
@Component({
    selector: 'core-block-pre-rendered',
    template: `
        @if (title()) {
            <h2 class="core-block-title">
                <core-format-text
                    [text]="title() | translate"
                    contextLevel="block"
                    [contextInstanceId]="block().instanceid"
                    [courseId]="courseId()"
                />
            </h2>
        }
        <core-loading [hideUntil]="loaded()">
            @if (block().contents?.content; as content) {
                <core-format-text
                    class="core-block-content"
                    [text]="content"
                    contextLevel="block"
                    [contextInstanceId]="block().instanceid"
                    [courseId]="courseId()"
                />
            }
            @if (block().contents?.footer; as footer) {
                <core-format-text
                    class="core-block-footer"
                    [text]="footer"
                    contextLevel="block"
                    [contextInstanceId]="block().instanceid"
                    [courseId]="courseId()"
                />
            }
        </core-loading>
    `,
    styleUrls: ['./pre-rendered-block.scss', './site-blocks.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreLoadingComponent, TranslatePipe],
})
export class CoreBlockPreRenderedComponent extends CoreBlockBaseComponent {
    /** The course that the block stands in. */
    protected readonly courseId = computed(() => (this.contextLevel() === 'course' ? this.instanceId() : undefined));

    constructor() {
        super('CoreBlockPreRenderedComponent');
    }
}
