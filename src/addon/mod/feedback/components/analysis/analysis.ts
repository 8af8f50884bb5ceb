import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreChartComponent } from '@components/chart/chart';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModFeedbackAnalysedItem } from '../../classes/analysis';

/** How many texts are there to read before the others are asked for. */
const FIRST_TEXTS = 5;

/** What people answered to one question: a number, a chart, or their texts. */
@Component({
    selector: 'addon-mod-feedback-analysis',
    template: `
        <h3>
            <core-format-text [text]="heading()" contextLevel="module" [contextInstanceId]="moduleId()" [courseId]="courseId()" />
        </h3>
        @if (average(); as average) {
            <p class="addon-mod-feedback-average">{{ 'addon.mod_feedback.average' | translate: { $a: average } }}</p>
        }
        @switch (item().template) {
            @case ('chart') {
                <core-chart
                    [type]="item().chartType"
                    [data]="counts()"
                    [labels]="labels()"
                    [height]="200"
                    contextLevel="module"
                    [contextInstanceId]="moduleId()"
                    [courseId]="courseId()"
                />
            }
            @case ('list') {
                <ul>
                    @for (entry of texts().slice(0, FIRST_TEXTS); track entry.text) {
                        <li>
                            <ng-container *ngTemplateOutlet="answer; context: { $implicit: entry }" />
                        </li>
                    }
                </ul>
                @if (texts().length > FIRST_TEXTS) {
                    <details>
                        <summary class="core-summary">
                            <core-icon name="chevron-forward" flipRtl />
                            {{ 'addon.mod_feedback.showall' | translate: { $a: texts().length } }}
                        </summary>
                        <core-long-list role="list" [items]="texts().slice(FIRST_TEXTS)">
                            <ng-template let-entry>
                                <div role="listitem">
                                    <ng-container *ngTemplateOutlet="answer; context: { $implicit: entry }" />
                                </div>
                            </ng-template>
                        </core-long-list>
                    </details>
                }
            }
        }

        <ng-template #answer let-entry>
            <span dir="auto">{{ entry.text }}</span>
            @if (entry.count > 1) {
                <span class="addon-mod-feedback-count">{{ 'addon.mod_feedback.times' | translate: { $a: entry.count } }}</span>
            }
        </ng-template>
    `,
    styleUrl: './analysis.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreChartComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLongListComponent,
        NgTemplateOutlet,
        TranslatePipe,
    ],
})
export class AddonModFeedbackAnalysisComponent {
    readonly item = input.required<AddonModFeedbackAnalysedItem>();
    readonly moduleId = input.required<number>();
    readonly courseId = input.required<number>();

    protected readonly heading = computed(() => this.write('numberedquestion', this.item()));
    protected readonly average = computed(() => {
        const { average } = this.item();

        return average === undefined ? '' : this.utils.formatFloat(Number(average.toFixed(2)));
    });
    protected readonly counts = computed(() => this.item().choices.map(({ count }) => count));
    protected readonly labels = computed(() =>
        this.item().choices.map(({ text: plain, weight, percentage }) => {
            const text = weight ? this.write('ratedchoice', { weight, text: plain }) : plain;

            return percentage > 0
                ? this.write('answershare', { text, share: this.utils.formatFloat(percentage.toFixed(2)) })
                : text;
        }),
    );
    /** What several people wrote stands there once. */
    protected readonly texts = computed(() => {
        const texts = Map.groupBy(this.item().texts, (text) => this.readTyped(text));

        return [...texts].map(([text, { length }]) => ({ text, count: length }));
    });
    protected readonly FIRST_TEXTS = FIRST_TEXTS;

    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /** Sites escape what people typed, and put tags between its lines. */
    private readTyped(text: string): string {
        return this.textUtils.decodeHTMLEntities(text.replace(/<br ?\/?>\n?/gi, '\n')).trim();
    }

    private write(key: string, $a: object): string {
        return this.translate.instant(`addon.mod_feedback.${key}`, { $a });
    }
}
