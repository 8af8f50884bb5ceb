import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreHasContentPipe } from '@pipes/has-content';

/** The description of an activity above its screen. A long one is cut; a tap opens it whole. */
@Component({
    selector: 'core-course-module-description',
    template: `
        @if (description() | coreHasContent) {
            <div class="core-description">
                <core-format-text
                    [text]="description()"
                    [component]="component()"
                    [componentId]="componentId()"
                    [maxHeight]="isWhole() ? 0 : 120"
                    [fullOnClick]="true"
                    [contextLevel]="contextLevel()"
                    [contextInstanceId]="contextInstanceId()"
                    [courseId]="courseId()"
                />
                @if (note()) {
                    <p class="core-description-note">{{ note() }}</p>
                }
            </div>
        }
    `,
    styles: `
        .core-description {
            margin: var(--core-space-4) max(var(--core-space-4), (100% - var(--core-box-width)) / 2);
            padding: var(--core-space-3) var(--core-space-4);
            border-radius: var(--core-radius);
            --core-behind-text: var(--core-surface);
            background: var(--core-surface);
            line-height: 1.5;
        }

        core-format-text {
            max-width: var(--core-text-width);
        }

        .core-description-note {
            margin: var(--core-space-2) 0 0;
            color: var(--core-text-quiet);
            font-size: 0.875rem;
            text-align: end;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHasContentPipe, CoreFormatTextDirective],
})
export class CoreCourseModuleDescriptionComponent {
    /** HTML. */
    readonly description = input<string | null>();
    readonly note = input<string>();
    /** The owner of the files in the text. */
    readonly component = input<string>();
    readonly componentId = input<string | number>();
    /** Whether the text is never cut. */
    readonly showFull = input<boolean | string>();
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();
    readonly courseId = input<number>();

    protected readonly isWhole = computed(() => !!this.showFull() && this.showFull() !== 'false');
}
