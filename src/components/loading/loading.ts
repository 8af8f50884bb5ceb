import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    inject,
    input,
    OnChanges,
    OnDestroy,
    OnInit,
    signal,
    SimpleChanges,
} from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { flag } from '@components/flag';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { SILENCE_INTERVAL } from '@providers/utils/dom-dialogs';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** How wide the texts of a list look from afar, in per cent. */
const ROWS = [62, 48, 75, 55, 68, 42, 71, 50];

/** Shows that work is under way until its content is there, and tells the content inside when it has become visible. */
@Component({
    selector: 'core-loading',
    templateUrl: './loading.html',
    styleUrl: './loading.scss',
    host: { '[class.core-loading-loaded]': 'isLoaded()' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonSpinner, TranslatePipe],
})
export class CoreLoadingComponent implements OnChanges, OnInit, OnDestroy {
    /** The content is shown while this is truthy. */
    readonly hideUntil = input<unknown>();
    readonly message = input<string>();
    /** For lists: shows where their rows will be, in place of a turning sign. */
    readonly rows = input(false, { transform: flag });

    readonly uniqueId = `core-loading-content-${inject(CoreUtilsProvider).getUniqueId('CoreLoadingComponent')}`;

    protected readonly ROWS = ROWS;
    protected readonly isLoaded = computed(() => !!this.hideUntil());
    /** Whether the screen gave no message of its own to begin with. */
    protected readonly needsDefault = signal(false);
    /** Whether it is the site that keeps people waiting. */
    protected readonly isSiteSilent = signal(false);

    private readonly events = inject(CoreEventsProvider);
    private readonly timers = new Set<ReturnType<typeof setTimeout>>();
    private readonly sites = inject(CoreSitesProvider);

    constructor() {
        effect((onCleanup) => {
            if (!this.isLoaded()) {
                const watch = setInterval(
                    () => this.isSiteSilent.set(!!this.sites.getCurrentSite()?.isSilent()),
                    SILENCE_INTERVAL,
                );
                onCleanup(() => {
                    clearInterval(watch);
                    this.isSiteSilent.set(false);
                });
            }
        });
    }

    ngOnChanges({ hideUntil }: SimpleChanges): void {
        if (!hideUntil) {
            return;
        }

        // By then the content is in the page.
        const timer = setTimeout(() => {
            this.timers.delete(timer);
            const data = { loaded: this.isLoaded(), uniqueId: this.uniqueId };
            this.events.trigger(CoreEventsProvider.CORE_LOADING_CHANGED, data);
        });
        this.timers.add(timer);
    }

    ngOnInit(): void {
        this.needsDefault.set(!this.message());
    }

    ngOnDestroy(): void {
        this.timers.forEach((timer) => clearTimeout(timer));
    }
}
