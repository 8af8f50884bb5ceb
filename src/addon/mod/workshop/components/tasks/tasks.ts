import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';

import type { AddonModWorkshopTask } from '../../providers/records';

/** How the marks of tasks look, and the keys of what they say. */
const MARKS = {
    todo: { icon: 'ellipse-outline', color: 'medium', text: 'addon.mod_workshop.tasktodo' },
    fail: { icon: 'close-circle-outline', color: 'danger', text: 'addon.mod_workshop.taskfail' },
    info: { icon: 'information-circle-outline', color: 'medium', text: '' },
    done: { icon: 'checkmark-circle', color: 'success', text: 'addon.mod_workshop.taskdone' },
};

/** What is to be done in a phase, and how far that is. */
@Component({
    selector: 'addon-mod-workshop-tasks',
    template: `
        <ion-list lines="none">
            @for (task of tasks(); track task.code) {
                @let mark = getMark(task);
                <ion-item
                    [button]="canRun(task)"
                    [detail]="false"
                    [class.core-quiet]="!isCurrent() || (task.code === 'submit' && !canSubmit())"
                    (click)="canRun(task) && run.emit(task)"
                >
                    @if (mark) {
                        <core-icon
                            slot="start"
                            [name]="mark.icon"
                            [color]="mark.color"
                            [label]="mark.text ? (mark.text | translate) : ''"
                        />
                    }
                    <ion-label class="ion-text-wrap">
                        <p class="addon-mod-workshop-task">{{ task.title }}</p>
                        @if (task.details) {
                            <core-format-text
                                class="core-quiet"
                                [text]="task.details"
                                contextLevel="module"
                                [contextInstanceId]="moduleId()"
                                [courseId]="courseId()"
                            />
                        }
                    </ion-label>
                    @if (task.link && task.code !== 'submit') {
                        <core-icon slot="end" name="open-outline" [label]="'addon.mod_workshop.opensinbrowser' | translate" />
                    }
                </ion-item>
            }
        </ion-list>
    `,
    styles: `
        .addon-mod-workshop-task {
            color: inherit;
            font-size: 1rem;
        }

        ion-item {
            --min-height: var(--core-target);
        }

        core-icon[slot='start'] {
            margin-inline-end: var(--core-space-3);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreIconComponent, IonItem, IonLabel, IonList, TranslatePipe],
})
export class AddonModWorkshopTasksComponent {
    readonly tasks = input.required<AddonModWorkshopTask[]>();
    /** Whether the workshop is in the phase of these tasks. */
    readonly isCurrent = input(true);
    /** Whether the user can hand in something, or change it, now. */
    readonly canSubmit = input(false);
    readonly moduleId = input.required<number>();
    readonly courseId = input.required<number>();
    readonly run = output<AddonModWorkshopTask>();

    protected canRun({ code, link }: AddonModWorkshopTask): boolean {
        return code === 'submit' ? this.canSubmit() : !!link;
    }

    /** Sites also write true and false, 1 and 0. */
    protected getMark({ completed }: AddonModWorkshopTask): (typeof MARKS)[keyof typeof MARKS] | undefined {
        if (completed === null || completed === undefined) {
            return MARKS.todo;
        }
        const value = String(Number(completed) || completed);

        return { '': MARKS.fail, '0': MARKS.fail, false: MARKS.fail, info: MARKS.info, '1': MARKS.done, true: MARKS.done }[value];
    }
}
