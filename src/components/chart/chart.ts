import {
    ChangeDetectionStrategy,
    Component,
    effect,
    ElementRef,
    inject,
    input,
    OnDestroy,
    signal,
    viewChild,
} from '@angular/core';
import type { Chart, ChartConfiguration, ChartType, LegendItem, LegendOptions } from 'chart.js';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreFilterProvider, CoreFilterRecord, CoreFilterTextOptions } from '@providers/filter/filter';
import { CoreFilterHelperProvider } from '@providers/filter/filter-helper';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** From this number of bars on, they lie one below the other. */
const MANY_BARS = 5;

/** Draws one series of values, and lists them below. */
@Component({
    selector: 'core-chart',
    template: `
        <div class="core-chart-canvas" [style.height.px]="height()">
            <canvas #canvas aria-hidden="true"></canvas>
        </div>
        <ul>
            @for (item of legendItems(); track $index) {
                <li>
                    <core-icon name="square" [style.color]="item.fillStyle" />
                    <bdi>{{ item.text }}</bdi>
                </li>
            }
        </ul>
    `,
    styleUrl: './chart.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent],
})
export class CoreChartComponent implements OnDestroy {
    /** The same place has the same colour in all charts. */
    static readonly backgroundColors = [
        'rgba(0,100,210, 0.6)',
        'rgba(203,61,77, 0.6)',
        'rgba(0,121,130, 0.6)',
        'rgba(249,128,18, 0.6)',
        'rgba(94,129,0, 0.6)',
        'rgba(251,173,26, 0.6)',
    ];

    readonly data = input.required<number[]>();
    readonly labels = input<string[]>([]);
    /** A type of the chart library, such as `bar` or `doughnut`. Read once, like the legend. */
    readonly type = input.required<ChartType | 'horizontalBar'>();
    readonly legend = input<Partial<LegendOptions<ChartType>>>();
    readonly height = input(300);
    /** Whether the labels go through the site's filters. By default they do if there is a context. */
    readonly filter = input<unknown>();
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();
    readonly courseId = input<number>();
    readonly wsNotFiltered = input<unknown>();

    protected readonly legendItems = signal<{ text: string; fillStyle: string }[]>([]);

    private readonly filterHelper = inject(CoreFilterHelperProvider);
    private readonly filters = inject(CoreFilterProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreChartComponent');
    private readonly utils = inject(CoreUtilsProvider);
    private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
    private chart?: Chart;
    /** Counts drawings: what an earlier one finds out late is dropped. */
    private lastDraw = 0;

    constructor() {
        effect(() => {
            const [data, labels] = [this.data(), this.labels()];
            void this.draw(data, labels).catch((error) => this.logger.error('Error drawing chart', error));
        });
    }

    ngOnDestroy(): void {
        this.lastDraw++;
        this.chart?.destroy();
        this.chart = undefined;
    }

    private async draw(data: number[], rawLabels: string[]): Promise<void> {
        const draw = ++this.lastDraw;
        const [labels, { Chart }] = await Promise.all([this.formatLabels(rawLabels), import('chart.js/auto')]);
        if (draw !== this.lastDraw) {
            return;
        }

        const chartData = { labels, datasets: [{ data, backgroundColor: this.getRandomColors(data.length) }] };
        if (this.chart) {
            this.chart.data = chartData;
            this.chart.update();
        } else {
            const style = getComputedStyle(this.canvas().nativeElement);
            Chart.defaults.color = style.color;
            Chart.defaults.borderColor = style.getPropertyValue('--core-line');
            Chart.defaults.font.family = style.fontFamily;
            Chart.defaults.elements.arc.borderColor = style.getPropertyValue('--ion-background-color');
            this.chart = new Chart(this.canvas().nativeElement, this.getConfiguration(chartData));
        }
        this.legendItems.set(
            (this.chart.legend?.legendItems ?? []).map(({ text, fillStyle }) => ({ text, fillStyle: String(fillStyle) })),
        );
    }

    private getConfiguration(data: ChartConfiguration['data']): ChartConfiguration {
        const type = this.type();
        // Templates of sites know lying bars as a type of their own.
        const isHorizontal = type === 'horizontalBar' || (type === 'bar' && this.data().length >= MANY_BARS);

        return {
            type: type === 'horizontalBar' ? 'bar' : type,
            data,
            options: {
                maintainAspectRatio: false,
                ...(isHorizontal ? { indexAxis: 'y' } : {}),
                plugins: { legend: this.legend() ?? { display: false, labels: { generateLabels: listValues } } },
            },
        };
    }

    private async formatLabels(labels: string[]): Promise<string[]> {
        const [level, instance] = [this.contextLevel(), this.contextInstanceId()];
        if (!(this.filter() === undefined ? level && instance : this.filter())) {
            return labels;
        }

        const options: CoreFilterTextOptions = {
            clean: true,
            singleLine: true,
            courseId: this.courseId(),
            wsNotFiltered: this.utils.isTrueOrOne(this.wsNotFiltered()),
        };
        const filters: CoreFilterRecord[] = await this.filterHelper.getFilters(level ?? '', instance ?? 0, options);

        return Promise.all(labels.map((label) => this.filters.formatText(label, options, filters)));
    }

    private getRandomColors(count: number): string[] {
        const colors = CoreChartComponent.backgroundColors;
        const random = () => Math.floor(Math.random() * 255);
        while (colors.length < count) {
            colors.push(`rgba(${random()}, ${random()}, ${random()}, 0.6)`);
        }

        return colors.slice(0, count);
    }
}

function listValues({ data: { labels = [], datasets } }: Chart): LegendItem[] {
    const [{ data, backgroundColor }] = datasets;

    return labels.map((label, index) => ({
        text: `${label}: ${data[index]}`,
        fillStyle: (backgroundColor as string[])[index],
    }));
}
