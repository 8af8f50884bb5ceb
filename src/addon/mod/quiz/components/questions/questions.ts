import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    Injector,
    input,
    linkedSignal,
    output,
    viewChildren,
} from '@angular/core';

import type { CoreQuestionField } from '@core/question/providers/records';
import { CoreSitesProvider } from '@providers/sites';
import { waitUntilNone } from '@providers/utils/dom-ready';
import { isStillLed, leadTo } from '@singletons/lead-to';

import type { AddonModQuizAttemptWSData, AddonModQuizQuestionWSData, AddonModQuizQuizWSData } from '../../providers/records';
import { AddonModQuizPlaceKeeper } from './place-keeper';
import { goToQuestion } from '../question/go-to-question';
import { AddonModQuizQuestionComponent } from '../question/question';

/** What fills most screens. */
const AT_ONCE = 4;

/** So few that a tap is not held up. */
const STEP = 3;

/** What is in the midst of being made: the question itself, what a plug-in shows of it, and its texts, which may hold fields. */
const UNREADY = '.core-question-waiting, core-loading:not(.core-loading-loaded), core-format-text.opacity-hide';

/** The questions of a page. The first ones are there at once, and the others before people get there, wherever they go. */
@Component({
    selector: 'addon-mod-quiz-questions',
    templateUrl: './questions.html',
    styleUrl: './questions.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModQuizQuestionComponent],
})
export class AddonModQuizQuestionsComponent {
    readonly questions = input.required<readonly AddonModQuizQuestionWSData[]>();
    readonly quiz = input.required<AddonModQuizQuizWSData>();
    readonly attempt = input.required<AddonModQuizAttemptWSData>();
    readonly offline = input(false);
    readonly review = input(false);

    readonly buttonClicked = output<CoreQuestionField>();
    /** All questions are there, untouched unless the user was very quick. */
    readonly ready = output<void>();

    /** The slots of those that are there. When the same ones come again, such as after a check, none may leave its place. */
    protected readonly begun = linkedSignal<readonly AddonModQuizQuestionWSData[], ReadonlySet<number>>({
        source: this.questions,
        computation: (questions, previous) =>
            new Set([
                ...(previous?.source[0]?.slot === questions[0]?.slot ? (previous?.value ?? []) : []),
                ...questions.slice(0, AT_ONCE).map(({ slot }) => slot),
            ]),
    });

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly injector = inject(Injector);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly places = viewChildren<string, ElementRef<HTMLElement>>('place', { read: ElementRef });
    private readonly missing = computed(() => this.questions().filter(({ slot }) => !this.begun().has(slot)));

    private readonly keeper = new AddonModQuizPlaceKeeper();

    constructor() {
        inject(DestroyRef).onDestroy(() => this.keeper.stop());
        effect(() => this.keeper.watch(this.places().map(({ nativeElement }) => nativeElement)));
        effect(() => {
            const questions = this.questions();
            if (!this.missing().length) {
                afterNextRender(() => void this.tellReady(questions), { injector: this.injector });
            }
        });
        effect((onCleanup) => {
            if (this.missing().length) {
                let timer: ReturnType<typeof setTimeout>;
                // Once those before them are on screen, and what was tapped meanwhile has been seen to.
                const frame = requestAnimationFrame(() => {
                    timer = setTimeout(() => this.begin(this.findNext()));
                });
                onCleanup(() => {
                    cancelAnimationFrame(frame);
                    clearTimeout(timer);
                });
            }
        });
    }

    goTo(slot: number): void {
        goToQuestion(this.element, slot);
    }

    /** Leads to what came of a question once all of it can be read out. It keeps its place on screen. */
    async tellResult(slot: number): Promise<void> {
        await this.complete().catch(() => undefined);
        if (isStillLed() || !this.element.contains(document.activeElement)) {
            leadTo(this.element.querySelector<HTMLElement>(`#addon-mod_quiz-question-${slot}`));
        }
    }

    /** Completes when all questions are there. */
    async complete(): Promise<void> {
        // None are made any more for an account that was left.
        const unready = this.begin() ? `section[aria-busy], ${UNREADY}` : UNREADY;
        await waitUntilNone(this.element, unready);
    }

    /** Whether all of a question is there. */
    isReady(slot: number): boolean {
        const section = this.element.querySelector(`#addon-mod_quiz-question-${slot}`);

        return !!section && !section.matches('[aria-busy]') && !section.querySelector(UNREADY);
    }

    private async tellReady(questions: readonly AddonModQuizQuestionWSData[]): Promise<void> {
        await waitUntilNone(this.element, UNREADY).catch(() => undefined);
        if (questions === this.questions() && this.element.isConnected) {
            this.keeper.release();
            this.ready.emit();
        }
    }

    /** Gives whether it could: while the account changes, questions would be made with what the next one has stored. */
    private begin(questions: readonly AddonModQuizQuestionWSData[] = this.missing()): boolean {
        const isHere = this.sites.isCurrentSite(this.siteId);
        if (isHere) {
            this.begun.update((begun) => new Set([...begun, ...questions.map(({ slot }) => slot)]));
        }

        return isHere;
    }

    /** Those that are missing nearest to what is on screen. */
    private findNext(): AddonModQuizQuestionWSData[] {
        const places = this.places().map(({ nativeElement }) => nativeElement.getBoundingClientRect());
        const distances = new Map(
            this.questions().map(({ slot }, index) => {
                const place = places.at(index);

                return [slot, place ? Math.max(place.top - innerHeight, -place.bottom, 0) : 0];
            }),
        );

        return this.missing()
            .toSorted((a, b) => distances.get(a.slot)! - distances.get(b.slot)!)
            .slice(0, STEP);
    }
}
