import {
    ChangeDetectionStrategy,
    Component,
    computed,
    inject,
    input,
    OnChanges,
    output,
    signal,
    SimpleChanges,
} from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { trackProperties } from '@classes/tracked-record';
import { CoreFilterHelperProvider } from '@providers/filter/filter-helper';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { isPlainName } from '../../classes/plain-name';
import { CompletionState, CompletionTracking } from '../../constants';
import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseModuleCompletionData } from '../../providers/records';

/** How the states are called in the names of pictures and texts. */
const STATE_NAMES: Record<number, Record<number, string>> = {
    [CompletionTracking.manual]: { [CompletionState.incomplete]: 'manual-n', [CompletionState.complete]: 'manual-y' },
    [CompletionTracking.automatic]: {
        [CompletionState.incomplete]: 'auto-n',
        [CompletionState.complete]: 'auto-y',
        [CompletionState.completePass]: 'auto-pass',
        [CompletionState.completeFail]: 'auto-fail',
    },
};

/** There are no pictures for these when somebody set them by hand. */
const WITHOUT_OVERRIDE = ['auto-pass', 'auto-fail'];

const NAME_LENGTH = 50;

/** Shows whether an activity is done. Where users say that themselves, a tap changes it. */
@Component({
    selector: 'core-course-module-completion',
    template: `
        @if (completion()) {
            <button
                type="button"
                [class.core-completion-manual]="isManual()"
                [attr.tabindex]="isManual() ? null : -1"
                [attr.aria-busy]="isSending()"
                (click)="completionClicked($event)"
            >
                @if (completionImage(); as image) {
                    <img [src]="image" [alt]="completionDescription()" [title]="completionDescription()" width="24" height="24" />
                }
            </button>
        }
    `,
    styleUrl: './module-completion.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreCourseModuleCompletionComponent implements OnChanges {
    readonly completion = input<CoreCourseModuleCompletionData>();
    readonly moduleId = input<number>();
    readonly moduleName = input<string>();
    readonly completionChanged = output<CoreCourseModuleCompletionData>();

    protected readonly completionDescription = signal('');
    protected readonly isSending = signal(false);
    protected readonly isManual = computed(() => this.canToggle(this.completion()));
    protected readonly completionImage = computed(() => {
        const data = this.completion();
        const name = data && this.getStateName(data);
        if (!name) {
            return undefined;
        }
        const isOverridden = Number(data.overrideby) > 0 && !WITHOUT_OVERRIDE.includes(name);

        return `assets/img/completion/completion-${name}${isOverridden ? '-override' : ''}.svg`;
    });

    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly filterHelper = inject(CoreFilterHelperProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly userProvider = inject(CoreUserProvider);
    private lastDescription = 0;

    ngOnChanges({ completion }: SimpleChanges): void {
        const data = this.completion();
        if (completion && data) {
            // Other marks of the same activity follow a tap on this one.
            trackProperties(data, ['state', 'offline']);
            this.showStatus();
        }
    }

    /** Says in words what the picture shows. */
    showStatus(): void {
        const [data, moduleName] = [this.completion(), this.moduleName()];
        const name = data && this.getStateName(data);
        if (!name || !moduleName) {
            return;
        }
        const request = ++this.lastDescription;
        if (isPlainName(moduleName) && !(Number(data.overrideby) > 0)) {
            // Lists are long, and most names need no waiting.
            const modname = this.textUtils.shortenPlainText(moduleName, NAME_LENGTH);
            this.completionDescription.set(this.translate.instant(`core.completion-alt-${name}`, { $a: modname }));

            return;
        }
        this.describe(`core.completion-alt-${name}`, moduleName, data).then(
            (text) => request === this.lastDescription && this.completionDescription.set(text),
            // What was said before is still the best there is.
            () => undefined,
        );
    }

    async completionClicked(event: Event): Promise<void> {
        const data = this.completion();
        if (!data || !this.canToggle(data)) {
            // The tap opens the activity, like everywhere in its row.
            return;
        }
        event.preventDefault();
        event.stopPropagation();
        if (this.isSending()) {
            return;
        }

        // The mark changes at once, and nobody has to wait for the site.
        this.isSending.set(true);
        const previous = data.state;
        data.state = previous === CompletionState.complete ? CompletionState.incomplete : CompletionState.complete;
        this.showStatus();
        try {
            const answer = await this.courseProvider.markCompletedManually(data.cmid, data.state, data.courseId, data.courseName);
            if (!answer.status) {
                throw undefined;
            }
            if (data.valueused === false) {
                data.offline = answer.offline || data.offline;
            }
            this.completionChanged.emit(data);
        } catch (error) {
            data.state = previous;
            this.showStatus();
            void this.domUtils.showErrorModalDefault(error, 'core.errorchangecompletion', true);
        } finally {
            this.isSending.set(false);
        }
    }

    private canToggle(data?: CoreCourseModuleCompletionData): boolean {
        return !!data?.cmid && data.tracking === CompletionTracking.manual;
    }

    private getStateName({ tracking, state }: CoreCourseModuleCompletionData): string | undefined {
        return STATE_NAMES[tracking]?.[state];
    }

    private async describe(key: string, moduleName: string, data: CoreCourseModuleCompletionData): Promise<string> {
        const { courseId, overrideby } = data;
        const options = { clean: true, singleLine: true, shortenLength: NAME_LENGTH, courseId };
        const { text: modname } = await this.filterHelper.getFiltersAndFormatText(
            moduleName,
            'module',
            this.moduleId() ?? 0,
            options,
        );
        if (!(Number(overrideby) > 0)) {
            return this.translate.instant(key, { $a: modname });
        }
        const { fullname } = await this.userProvider.getProfile(overrideby!, courseId, true);

        return this.translate.instant(`${key}-override`, { $a: { overrideuser: fullname, modname } });
    }
}
