import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';

import type { CoreCoursesMyCoursesComponent } from '../my-courses/my-courses';

/** What can be done with the list of the user's courses, for the header of its page. */
@Component({
    selector: 'core-courses-list-menu',
    template: `
        <core-context-menu>
            <core-context-menu-item
                [content]="'core.courses.downloadcourses' | translate"
                [priority]="800"
                [hidden]="!list().downloadAllCoursesEnabled() || (list().courses()?.length ?? 0) < 2"
                [iconAction]="list().prefetchCoursesData.icon"
                [badge]="list().prefetchCoursesData.badge"
                [closeOnClick]="false"
                (action)="list().prefetchCourses()"
            />
            <core-context-menu-item
                [content]="'core.courses.filtermycourses' | translate"
                [priority]="700"
                [hidden]="(list().courses()?.length ?? 0) <= 5"
                iconAction="funnel"
                (action)="list().switchFilter()"
            />
        </core-context-menu>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreContextMenuComponent, CoreContextMenuItemComponent, TranslatePipe],
})
export class CoreCoursesListMenuComponent {
    readonly list = input.required<CoreCoursesMyCoursesComponent>();
}
