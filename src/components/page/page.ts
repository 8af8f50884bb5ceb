import { ChangeDetectionStrategy, Component, input } from '@angular/core';

import { CoreContentComponent } from '@components/content/content';
import { flag } from '@components/flag';
import { CoreHeaderComponent } from '@components/header/header';
import type { CorePageState } from '@navigation/page-content';

/** A page that is no more than its header and its content, with all that both of them take. */
@Component({
    selector: 'core-page',
    template: `
        <core-header [heading]="heading()">
            <ng-content select="[pageTitle]" ngProjectAs="[pageTitle]" />
            <ng-content select="[end]" ngProjectAs="[end]" />
        </core-header>
        <core-content [state]="content()" [rows]="rows()"><ng-content /></core-content>
    `,
    styles: ':host { display: contents; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreContentComponent, CoreHeaderComponent],
})
export class CorePageComponent {
    readonly heading = input<string>();
    readonly content = input<CorePageState>();
    readonly rows = input(false, { transform: flag });
}
