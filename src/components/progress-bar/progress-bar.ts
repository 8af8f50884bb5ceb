import { ChangeDetectionStrategy, Component, computed, input, linkedSignal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** Whole per cent of a progress, or -1 when there is nothing to show. */
function toPercentage(progress: number | string | null | undefined): number {
    const value = typeof progress === 'string' ? parseInt(progress, 10) : progress === undefined ? NaN : Number(progress);

    return value >= 0 ? Math.floor(value) : -1;
}

@Component({
    selector: 'core-progress-bar',
    template: `
        @if (percentage() >= 0) {
            <progress
                max="100"
                [value]="percentage()"
                [attr.aria-valuenow]="percentage()"
                aria-valuemin="0"
                aria-valuemax="100"
            ></progress>
            <span class="core-progress-text">{{ 'core.percentagenumber' | translate: { $a: shownText() } }}</span>
        }
    `,
    styles: `
        :host {
            display: flex;
            align-items: center;
            gap: var(--core-space-3);
        }

        progress {
            flex: 1;
            appearance: none;
            height: 6px;
            border: 0;
            border-radius: 3px;
            overflow: hidden;
            background: var(--core-line);
        }

        progress::-webkit-progress-bar {
            background: var(--core-line);
        }

        progress::-webkit-progress-value {
            background: var(--ion-color-success);
            border-radius: 3px;
        }

        progress::-moz-progress-bar {
            background: var(--ion-color-success);
        }

        .core-progress-text {
            min-width: 3.2em;
            text-align: end;
            font-size: 0.8125rem;
            font-variant-numeric: tabular-nums;
            color: var(--core-text-quiet);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class CoreProgressBarComponent {
    readonly progress = input<number | string | null>();
    readonly text = input<string>();

    protected readonly percentage = computed(() => toPercentage(this.progress()));
    /** A text given once stays until another one comes. */
    private readonly givenText = linkedSignal<string | undefined, string | undefined>({
        source: this.text,
        computation: (text, previous) => text || previous?.value,
    });
    protected readonly shownText = computed(() => this.givenText() ?? String(this.percentage()));
}
