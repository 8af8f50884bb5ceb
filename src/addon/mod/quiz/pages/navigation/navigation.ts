import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { getState } from '@core/question/classes/states';
import { CoreModalRef } from '@navigation/modals';
import { CoreContentScreen, CoreReads } from '@navigation/screen';

import { AddonModQuizStateComponent } from '../../components/state/state';
import type { AddonModQuizQuestionWSData } from '../../providers/records';

/** A place in an attempt. */
export interface AddonModQuizPlace {
    /** -1 for all questions: the summary of an attempt, or the whole of a review. */
    page: number;
    slot?: number;
}

/** Shows all questions of an attempt at a glance. Closes with the place that the user chose. */
@Component({
    selector: 'page-addon-mod-quiz-navigation',
    templateUrl: './navigation.html',
    styleUrl: './navigation.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModQuizStateComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        IonButton,
        IonContent,
        TranslatePipe,
    ],
})
export class AddonModQuizNavigationModalPage implements OnInit {
    readonly load = input.required<() => Promise<AddonModQuizQuestionWSData[]>>();
    /** The page on screen. */
    readonly current = input.required<number>();
    /** Whether the user may go to any question. */
    readonly canChoose = input<boolean>();
    readonly isReview = input<boolean>();

    readonly modal = inject<CoreModalRef<AddonModQuizPlace>>(CoreModalRef);

    protected readonly questions = signal<AddonModQuizQuestionWSData[]>([]);
    protected readonly loaded = signal(false);
    protected readonly screen = new CoreContentScreen(() => this.read());
    protected readonly answered = computed(() => {
        const asked = this.questions().filter(({ type }) => type !== 'description');

        return { answered: asked.filter(({ state }) => isAnswered(state)).length, all: asked.length };
    });

    private readonly translate = inject(TranslateService);

    ngOnInit(): void {
        void this.read();
    }

    @CoreReads()
    protected async read(): Promise<void> {
        try {
            this.questions.set(await this.load()());
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'addon.mod_quiz.errorgetquestions');
        } finally {
            this.loaded.set(true);
        }
    }

    protected getName({ number, slot, status, type }: AddonModQuizQuestionWSData): string {
        const name =
            type === 'description'
                ? this.translate.instant('core.question.information')
                : this.translate.instant('core.question.questionno', { $a: number ?? slot });

        return [name, status].filter(Boolean).join(', ');
    }
}

/** Answers that were checked on the way count as well. */
const isAnswered = (state?: string) => state === 'complete' || (getState(state).finished && state !== 'gaveup');
