import { ChangeDetectionStrategy, Component, ElementRef, inject, input, output } from '@angular/core';

import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreQuestionContext, CoreQuestionHelperProvider } from '../providers/question-helper';

/** Keeps keyboards from changing an answer as it is handed in, and -2 from looking like 2- among Arabic words. */
const EXACT = [
    ['autocapitalize', 'none'],
    ['autocorrect', 'off'],
    ['spellcheck', 'false'],
    ['dir', 'auto'],
    // With one, an empty field begins where the words around it do.
    ['placeholder', ' '],
] as const;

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
            [adaptImg]="adaptImg()"
            (afterRender)="treat(); afterRender.emit()"
        />
    `,
    styles: ':host { display: block; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective],
})
export class CoreQuestionTextComponent {
    readonly text = input.required<string>();
    readonly context = input.required<CoreQuestionContext>();
    /** Whether images are kept to the width of the screen, and open whole at a tap. */
    readonly adaptImg = input(true);
    /** Emitted whenever the text stands in the page. */
    readonly afterRender = output<void>();

    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    protected treat(): void {
        for (const field of this.element.querySelectorAll('input:is([type=text], :not([type]))')) {
            EXACT.filter(([name]) => !field.hasAttribute(name)).forEach(([name, value]) => field.setAttribute(name, value));
        }
        this.helper.treatCorrectnessIconsClicks(this.element, this.context());
    }
}
