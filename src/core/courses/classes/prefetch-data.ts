import { signal } from '@angular/core';

import { CoreCoursePrefetchCourseData, CoreCoursePrefetchCoursesData } from '@core/course/providers/records';

/** The state of a course's download. Whoever downloads the course writes into it, and the screen follows. */
export class CoreCoursesPrefetchCourseData implements CoreCoursePrefetchCourseData {
    private readonly succeeded = signal(false);
    // Not a spinner before anything is known: what looks busy cannot be chosen.
    private readonly icon = signal('cloud-download');
    private readonly text = signal('core.course.downloadcourse');

    get downloadSucceeded(): boolean {
        return this.succeeded();
    }

    set downloadSucceeded(succeeded: boolean) {
        this.succeeded.set(succeeded);
    }

    get prefetchCourseIcon(): string {
        return this.icon();
    }

    set prefetchCourseIcon(icon: string) {
        this.icon.set(icon);
    }

    get title(): string {
        return this.text();
    }

    set title(title: string) {
        this.text.set(title);
    }
}

/** The same for several courses at once. */
export class CoreCoursesPrefetchCoursesData implements CoreCoursePrefetchCoursesData {
    private readonly shownIcon = signal('');
    private readonly shownBadge = signal('');

    get icon(): string {
        return this.shownIcon();
    }

    set icon(icon: string) {
        this.shownIcon.set(icon);
    }

    get badge(): string {
        return this.shownBadge();
    }

    set badge(badge: string) {
        this.shownBadge.set(badge);
    }
}
