import { ChangeDetectionStrategy, Component, computed, ElementRef, inject, linkedSignal, signal, viewChild } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreChartComponent } from '@components/chart/chart';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityWork } from '@core/activity/providers/activity-sender';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreEditorChanges, CoreEditorChoicesDraft, findChoices, findValidChoices } from '@core/editor/classes/choices-draft';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreUserLinkDirective } from '@directives/user-link';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';

import { enterResponse, enterVote } from '../../classes/own-vote';
import { AddonModChoiceChoice, AddonModChoiceOption, AddonModChoiceProvider, AddonModChoiceResult } from '../../providers/choice';
import { AddonModChoiceOfflineProvider } from '../../providers/choice-offline';
import { AddonModChoiceSyncProvider } from '../../providers/choice-sync';

const { PUBLISH_ANONYMOUS, RESULTS_AFTER_ANSWER, RESULTS_AFTER_CLOSE, RESULTS_NOT } = AddonModChoiceProvider;

/** A choice: its answers to pick from, and what everybody has chosen. */
@Component({
    selector: 'addon-mod-choice-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreChartComponent,
        CoreCourseActivityComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLongListComponent,
        CoreUserAvatarComponent,
        CoreUserLinkDirective,
        IonAvatar,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModChoiceIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModChoiceChoice> {
    private readonly choices = inject(AddonModChoiceProvider);
    private readonly offline = inject(AddonModChoiceOfflineProvider);
    protected readonly records = this.choices.records;
    protected readonly offlineWork = inject(AddonModChoiceSyncProvider);
    protected override readonly rulings = ['mod_choice_get_choices_by_courses', 'mod_choice_get_choice_options'];

    /** The options with the user's answer, also if the site does not know that yet. */
    protected readonly options = signal<AddonModChoiceOption[]>([]);
    protected readonly results = signal<AddonModChoiceResult[]>([]);
    protected readonly canSeeResults = signal(false);
    /** What the user has picked since the last answer: ids of options. */
    protected readonly picked = signal<number[] | undefined>(undefined);
    /** When the choice was loaded last, in seconds. */
    private readonly now = signal(0);

    protected readonly isNotOpenYet = computed(() => this.activity()!.timeopen > this.now());
    protected readonly isClosed = computed(() => {
        const { timeclose } = this.activity()!;

        return timeclose > 0 && timeclose <= this.now();
    });
    protected readonly isOpen = computed(() => !this.isNotOpenYet() && !this.isClosed());
    protected readonly answered = computed(() => getIds(this.options(), ({ checked }) => checked));
    /** Who is choosing when it turns out to be too late keeps what they have picked, and hears it from the site. */
    protected readonly canEdit = linkedSignal<{ isAllowed: boolean; isChoosing: boolean }, boolean>({
        source: () => ({
            isAllowed: this.isOpen() && (this.activity()!.allowupdate || !this.answered().length),
            isChoosing: !!this.picked(),
        }),
        computation: ({ isAllowed, isChoosing }, before) => isAllowed || (isChoosing && !!before?.value),
    }).asReadonly();
    protected readonly canDelete = computed(() => this.isOpen() && this.activity()!.allowupdate && this.answered().length > 0);

    protected readonly chosen = computed(() => {
        const picked = this.canEdit() && this.picked();
        const left =
            picked && getIds(this.options(), ({ id, checked, disabled }) => picked.includes(id) && (checked || !disabled));

        // Where nothing of it is left to have, the site's answer holds, and people have to see that it does.
        return left && (left.length || !picked.length) ? left : this.answered();
    });
    private readonly hasUnsent = computed(() => !!this.activity() && String(this.chosen()) !== String(this.answered()));
    protected readonly canSave = computed(() => this.chosen().length > 0 && this.hasUnsent());

    /** Key of a text that says how results will be published; empty if that happens at once. */
    protected readonly publishInfo = computed(() => {
        const { showresults, publish } = this.activity()!;
        const isAnonymous = Number(publish ?? PUBLISH_ANONYMOUS) === PUBLISH_ANONYMOUS;
        switch (showresults) {
            case RESULTS_NOT:
                return 'addon.mod_choice.publishinfonever';
            case RESULTS_AFTER_ANSWER:
                return `addon.mod_choice.${isAnonymous ? 'publishinfoanonafter' : 'publishinfofullafter'}`;
            case RESULTS_AFTER_CLOSE:
                return `addon.mod_choice.${isAnonymous ? 'publishinfoanonclose' : 'publishinfofullclose'}`;
            default:
                return '';
        }
    });

    protected readonly votes = computed(() => this.results().map(({ numberofuser }) => numberofuser));
    protected readonly labels = computed(() =>
        this.results().map(
            ({ text, percentageamount }) => `${text} (${this.utils.formatFloat(Number(percentageamount.toFixed(1)))}%)`,
        ),
    );
    protected readonly namedResults = computed(() => this.results().filter(({ userresponses }) => userresponses?.length));

    private readonly form = viewChild<ElementRef<HTMLFormElement>>('form');
    private readonly unsaved = new CoreUnsavedForm({
        element: this.form,
        hasChanged: () => this.hasUnsent(),
        isUnkept: () => false,
    });
    private readonly draft = new CoreEditorChoicesDraft<CoreEditorChanges>({
        read: () => findChoices({ options: this.chosen() }, { options: this.answered() }),
        show: (changes) => {
            const { options } = findValidChoices(changes, { options: this.answered() });
            this.picked.set(options as number[] | undefined);
        },
    });

    constructor() {
        super();
        this.draft.followDrawn(this.form, () => ({
            contextLevel: 'module',
            contextInstanceId: this.componentId!,
            elementId: 'options',
        }));
    }

    protected override async loadActivity(choice: AddonModChoiceChoice): Promise<void> {
        const options = this.readOptions;
        const now = CoreSiteClock.instance.getLastSecond(this.siteId, choice.timeopen, choice.timeclose);
        const [answers, waiting, results] = await Promise.all([
            this.choices.getOptions(choice.id, options),
            this.offline.getResponse(choice.id, this.siteId).catch(() => undefined),
            choice.timeopen > now ? [] : this.choices.getResults(choice.id, options),
        ]);
        const hasVotes = results.some(({ numberofuser }) => numberofuser > 0);
        // Results that name no vote, although there is one, are from before they were published.
        const hasAnswered = !!waiting?.responses.length || answers.some(({ checked }) => checked);
        const canSeeResults = hasVotes || (!hasAnswered && this.choices.canStudentSeeResults(choice, false));
        if (waiting) {
            enterVote(results, enterResponse(answers, waiting), await this.choices.getVoter(this.siteId));
        }

        this.now.set(now);
        this.options.set(answers);
        this.results.set(results);
        this.canSeeResults.set(results.length > 0 && canSeeResults);
    }

    protected override getOpening({ timeopen }: AddonModChoiceChoice): number {
        return timeopen;
    }

    protected pick(id: number, isPicked: boolean): void {
        const others = this.activity()!.allowmultiple ? this.chosen().filter((other) => other !== id) : [];
        this.picked.set(isPicked ? [...others, id] : others);
    }

    protected save(): Promise<void> {
        const { id, name, allowupdate } = this.activity()!;

        return this.sendChoice({
            confirm: allowupdate ? undefined : () => this.domUtils.showConfirm(this.translate.instant('core.areyousure')),
            send: () => this.choices.submitResponse(id, name, this.courseId(), this.chosen(), this.siteId, this.answered()),
        });
    }

    protected delete(): Promise<void> {
        const { id, name } = this.activity()!;

        return this.sendChoice({
            confirm: () =>
                this.domUtils.showConfirm(
                    this.translate.instant('core.areyousure'),
                    this.translate.instant('addon.mod_choice.removemychoice'),
                    this.translate.instant('core.delete'),
                ),
            send: () => this.choices.deleteResponses(id, name, this.courseId(), [], this.siteId, this.answered()),
        });
    }

    private async sendChoice(work: Omit<CoreCourseActivityWork, 'errorMessage'>): Promise<void> {
        const picked = this.picked();
        if (await this.submit({ ...work, errorMessage: 'addon.mod_choice.cannotsubmit' })) {
            // What was picked since then is still to be saved.
            this.picked.update((now) => (now === picked ? undefined : now));
            this.domUtils.triggerFormSubmittedEvent(this.form(), true, this.siteId);
        } else {
            // Whoever is refused was often too late, and has to see what is left.
            await this.loadWhenSeen();
        }
    }
}

const getIds = (options: AddonModChoiceOption[], test: (option: AddonModChoiceOption) => boolean) =>
    options.filter(test).map(({ id }) => id);
