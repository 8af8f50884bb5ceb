import { inject } from '@angular/core';

import { CoreCache } from '@classes/cache';
import type { CorePackageStatus } from '@singletons/constants';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolNotices } from '@providers/filepool/notices';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';

/** What is remembered of one module. */
export interface CoreCourseCachedModule {
    status: CorePackageStatus;
    downloadable: boolean;
    downloadSize: CoreFileSizeSum;
    downloadedSize: number;
    courseId: number;
    sectionId: number;
}

/** The module of an account, as its files are stored. */
export interface CoreCourseModuleKey {
    siteId: string;
    component: string;
    componentId: CoreFilepoolComponentId;
}

/** Remembers for some minutes how far modules are downloaded, and follows what the file pool tells of them. */
export class CoreCourseModuleStatusCache {
    private readonly cache = new CoreCache();
    private readonly events = inject(CoreEventsProvider);
    private readonly fileNotices = inject(CoreFilepoolNotices);
    private readonly packages = inject(CoreFilepoolPackages);

    constructor() {
        this.events.on(CoreEventsProvider.LOGOUT, () => this.cache.clear());
        this.events.on(CoreEventsProvider.PACKAGE_STATUS_CHANGED, ({ siteId, component, componentId, status }) =>
            this.setStatus({ siteId, component, componentId }, status as CorePackageStatus),
        );
        this.events.on(CoreEventsProvider.COMPONENT_FILE_ACTION, (data) => {
            if (this.fileNotices.isFileEventDownloadedOrDeleted(data)) {
                this.invalidate(data);
            }
        });
    }

    /** @param ignoreAge Whether a value that has expired will do. */
    get<Name extends keyof CoreCourseCachedModule>(
        key: CoreCourseModuleKey,
        name: Name,
        ignoreAge = false,
    ): CoreCourseCachedModule[Name] | undefined {
        return this.cache.getValue(this.getId(key), name, ignoreAge);
    }

    set<Name extends keyof CoreCourseCachedModule>(
        key: CoreCourseModuleKey,
        name: Name,
        value: CoreCourseCachedModule[Name],
    ): CoreCourseCachedModule[Name] {
        return this.cache.setValue(this.getId(key), name, value);
    }

    /** Remembers where a module stands, as far as it is given. */
    setPlace(key: CoreCourseModuleKey, courseId?: number, sectionId?: number): void {
        if (courseId) {
            this.set(key, 'courseId', courseId);
        }
        if (sectionId !== undefined) {
            this.set(key, 'sectionId', sectionId);
        }
    }

    /** Remembers a status. If it is another one than before, that of the module's section may have changed too. */
    setStatus(key: CoreCourseModuleKey, status: CorePackageStatus, courseId?: number, sectionId?: number): void {
        const before = this.get(key, 'status', true);
        this.setPlace(key, courseId, sectionId);
        if (!before || before === status) {
            this.set(key, 'status', status);

            return;
        }

        const changedCourse = this.get(key, 'courseId', true);
        const changedSection = this.get(key, 'sectionId', true);
        this.invalidate(key);
        this.set(key, 'status', status);
        if (changedSection !== undefined) {
            this.events.trigger(
                CoreEventsProvider.SECTION_STATUS_CHANGED,
                { courseId: changedCourse, sectionId: changedSection },
                key.siteId,
            );
        }
    }

    invalidate(key: CoreCourseModuleKey): void {
        this.cache.invalidate(this.getId(key));
    }

    private getId({ siteId, component, componentId }: CoreCourseModuleKey): string {
        return `${siteId}/${this.packages.getPackageId(component, componentId)}`;
    }
}
