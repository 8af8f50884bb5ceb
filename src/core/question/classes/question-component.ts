import { computed, Directive, inject, input, OnInit, output, signal } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';

import { CoreQuestionHelperProvider } from '../providers/question-helper';
import type { CoreQuestionField, CoreQuestionRecord } from '../providers/records';

/** What the host of a question gives each component that shows a part of it. */
@Directive()
export abstract class CoreQuestionPartComponent {
    readonly question = input.required<CoreQuestionRecord>();
    readonly component = input<string>();
    readonly componentId = input<number>();
    readonly attemptId = input<number>();
    readonly offlineEnabled = input(false);
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();
    readonly courseId = input<number>();
    readonly review = input(false);

    readonly buttonClicked = output<CoreQuestionField>();
    /** The question cannot be shown. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- plug-ins of sites use this name
    readonly onAbort = output<void>();

    /** Where its texts stand. */
    protected readonly context = computed(() => ({
        component: this.component(),
        componentId: this.componentId(),
        contextLevel: this.contextLevel(),
        contextInstanceId: this.contextInstanceId(),
        courseId: this.courseId(),
    }));
}

/** Base of the components that show one type of questions: each reads what it needs from the site's page, and draws that anew. */
@Directive()
export abstract class CoreQuestionBaseComponent<Layout extends object> extends CoreQuestionPartComponent implements OnInit {
    /** What the question holds; nothing when it could not be read. */
    protected readonly layout = signal<Layout | undefined>(undefined);

    protected readonly helper = inject(CoreQuestionHelperProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreQuestionBaseComponent');

    ngOnInit(): void {
        const question = this.question();
        try {
            const layout = this.read(question);
            // The type's handler goes by it when the answers are sent.
            Object.assign(question, layout);
            this.layout.set(layout);
        } catch (error) {
            this.logger.warn(`Aborting because of an error parsing question ${question.name ?? question.slot}`, error);
            this.helper.showComponentError(this.onAbort);
        }
    }

    /** Fails when something is missing. */
    protected abstract read(question: CoreQuestionRecord): Layout;
}
