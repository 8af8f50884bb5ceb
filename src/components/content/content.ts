import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

import { flag } from '@components/flag';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import type { CorePageState } from '@navigation/page-content';

/**
 * What fills a page below its header, a tab, or the list of a split view: its content once it is there, or why it is not. What is marked
 * `above` stands above both all the while, and floating buttons stay in their corner.
 */
@Component({
    selector: 'core-content',
    template: `
        <ion-content>
            @if (state()?.refresh) {
                <core-refresher [disabled]="!state()!.isLoaded()" (refresh)="$event(state()!.refresh!())" />
            }
            <ng-content select="[above]" />
            <core-loading [hideUntil]="state()?.isLoaded() ?? true" [rows]="rows()">
                @if (state()?.loadError(); as message) {
                    <core-load-error [message]="message" (retry)="$event(tryAgain())" />
                } @else {
                    <ng-content />
                }
            </core-loading>
            <ng-content select="ion-fab" />
        </ion-content>
    `,
    styles: ':host { display: contents; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreLoadErrorComponent, CoreLoadingComponent, CoreRefresherComponent, IonContent],
})
export class CoreContentComponent {
    /** Absent where there is nothing to load. */
    readonly state = input<CorePageState>();
    /** Whether the content is a list, so that its rows show where they will be. */
    readonly rows = input(false, { transform: flag });

    protected tryAgain(): Promise<void> {
        const state = this.state()!;

        return state.refresh ? state.refresh() : state.load();
    }
}
