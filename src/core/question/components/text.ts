import { ChangeDetectionStrategy, Component, ElementRef, inject, input } from '@angular/core';

import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreQuestionContext, CoreQuestionHelperProvider } from '../providers/question-helper';

/** A text of a question, in the context that the question stands in. */
@Component({
    selector: 'core-question-text',
    template: `
        <core-format-text
            [text]="text()"
            [component]="context().component"
            [componentId]="context().componentId"
            [contextLevel]="context().contextLevel"
            [contextInstanceId]="context().contextInstanceId"
            [courseId]="context().courseId"
            (afterRender)="showFeedback()"
        />
    `,
    styles: ':host { display: block; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective],
})
export class CoreQuestionTextComponent {
    readonly text = input.required<string>();
    readonly context = input.required<CoreQuestionContext>();

    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    protected showFeedback(): void {
        this.helper.treatCorrectnessIconsClicks(this.element, this.context());
    }
}
