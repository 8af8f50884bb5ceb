import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';

import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreNamePipe } from '@pipes/name';

import type { AddonCompetencyEntry } from '../../providers/records';

/** Competencies of a plan or course, each with the rating that it has there. */
@Component({
    selector: 'addon-competency-list',
    template: `
        <ion-list class="core-page" lines="full">
            @for (entry of competencies(); track entry.competency.id) {
                @let competency = entry.competency;
                <ion-item
                    button
                    [detail]="false"
                    [title]="competency.shortname | coreName"
                    [attr.aria-current]="competency.id === selectedId() ? 'true' : null"
                    (click)="openCompetency.emit(competency.id)"
                >
                    <ion-label class="ion-text-wrap">
                        <h2 dir="auto">
                            <core-format-text
                                [text]="competency.shortname"
                                [contextLevel]="contextLevel()"
                                [contextInstanceId]="contextInstanceId()"
                            />
                            @if (competency.idnumber) {
                                &ngsp;<em>{{ competency.idnumber }}</em>
                            }
                        </h2>
                    </ion-label>
                    @for (
                        rating of [entry.usercompetencyplan ?? entry.usercompetency, entry.usercompetencycourse];
                        track $index
                    ) {
                        @if (rating) {
                            <ion-badge slot="end" [color]="rating.proficiency ? 'success' : 'danger'">
                                {{ rating.gradename | coreName }}
                            </ion-badge>
                        }
                    }
                </ion-item>
            }
        </ion-list>
    `,
    styles: `
        core-format-text {
            display: inline;
        }

        em {
            color: var(--core-text-quiet);
            font-weight: 400;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNamePipe, CoreFormatTextDirective, IonBadge, IonItem, IonLabel, IonList],
})
export class AddonCompetencyListComponent {
    readonly competencies = input.required<AddonCompetencyEntry[]>();
    /** The one that is open beside the list. */
    readonly selectedId = input<number>();
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();

    readonly openCompetency = output<number>();
}
