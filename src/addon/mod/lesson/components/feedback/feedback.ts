import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';

import { isSet } from '../../classes/flag';
import type { AddonModLessonOutcome } from '../../providers/lesson-engine';

/** What is said to an answer. */
@Component({
    selector: 'addon-mod-lesson-feedback',
    template: `
        @if (outcome().feedback?.text; as text) {
            <core-format-text [text]="text" />
        }
        @if (verdict(); as verdict) {
            <div class="addon-mod-lesson-response">
                <core-icon [name]="verdict.name" [color]="verdict.color" aria-hidden="true" />
                {{ verdict.text | translate }}
            </div>
        }
        @for (entry of outcome().feedback?.answers; track $index) {
            <section>
                <h3>{{ 'addon.mod_lesson.youranswer' | translate }}</h3>
                <core-format-text
                    class="addon-mod-lesson-answer"
                    [text]="entry.answer"
                    [component]="component()"
                    [componentId]="cmId()"
                    contextLevel="module"
                    [contextInstanceId]="cmId()"
                    [courseId]="courseId()"
                />
                @if (entry.response) {
                    <div class="addon-mod-lesson-response">
                        @if (icon(); as icon) {
                            <core-icon [name]="icon.name" [color]="icon.color" [label]="icon.label | translate" />
                        }
                        <core-format-text
                            [text]="entry.response"
                            [component]="component()"
                            [componentId]="cmId()"
                            contextLevel="module"
                            [contextInstanceId]="cmId()"
                            [courseId]="courseId()"
                        />
                    </div>
                }
            </section>
        }
    `,
    styles: `
        :host {
            display: flex;
            flex-direction: column;
            gap: var(--core-space-4);
        }

        section {
            padding: var(--core-space-4);
            border: 1px solid var(--core-line);
            border-radius: var(--core-radius);
        }

        h3 {
            margin: 0 0 var(--core-space-1);
            color: var(--core-text-quiet);
            font-size: 0.875rem;
            font-weight: 400;
        }

        .addon-mod-lesson-response {
            display: flex;
            gap: var(--core-space-2);
        }

        section .addon-mod-lesson-response {
            margin-top: var(--core-space-4);
            padding-top: var(--core-space-4);
            border-top: 1px solid var(--core-line);
        }

        .addon-mod-lesson-response core-format-text {
            flex: 1;
        }

        core-icon {
            flex: none;
            font-size: 22px;
        }
    `,
    host: { role: 'status' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreIconComponent, TranslatePipe],
})
export class AddonModLessonFeedbackComponent {
    readonly outcome = input.required<AddonModLessonOutcome>();
    /** Whether the lesson says if an answer is right where its teacher has written nothing. */
    readonly hasUsual = input(false);
    readonly component = input.required<string>();
    readonly cmId = input.required<number>();
    readonly courseId = input.required<number>();

    protected readonly icon = computed(() => {
        const { correctanswer, isessayquestion } = this.outcome();
        if (isSet(isessayquestion)) {
            return undefined;
        }

        return isSet(correctanswer)
            ? {
                  name: 'checkmark-circle',
                  color: 'success',
                  label: 'core.question.correct',
                  text: 'addon.mod_lesson.thatsthecorrectanswer',
              }
            : {
                  name: 'close-circle',
                  color: 'danger',
                  label: 'core.question.incorrect',
                  text: 'addon.mod_lesson.thatsthewronganswer',
              };
    });
    /** Sites say nothing at all to several choices without responses, or to none. */
    protected readonly verdict = computed(() => {
        const { answers = [], text } = this.outcome().feedback ?? {};
        const isSaid = !!text || answers.some(({ response }) => response);

        return this.hasUsual() && !isSaid ? this.icon() : undefined;
    });
}
