import { inject } from '@angular/core';

import type { CoreSitePluginsHandlerOrigin } from '../../providers/kinds';
import type { CoreSitePluginsContent } from '../../providers/records';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** A handler that the site may limit to some courses or users. When the user joins courses, the limits are asked for anew. */
export abstract class CoreSitePluginsCourseRestrictHandler extends CoreSitePluginsBaseHandler {
    initResult: CoreSitePluginsContent;

    protected readonly sitePlugins = inject(CoreSitePluginsProvider);
    private update?: PromiseWithResolvers<void>;

    constructor(origin: CoreSitePluginsHandlerOrigin) {
        super(origin);
        this.initResult = origin.initResult;
    }

    /** Whoever asks from now on waits for the new limits. */
    updatingInit(): void {
        this.update ??= Promise.withResolvers();
    }

    setInitResult(result: CoreSitePluginsContent): void {
        this.initResult = result;
        this.update?.resolve();
        this.update = undefined;
    }

    protected async isAllowedInCourse(courseId: number | undefined): Promise<boolean> {
        await this.update?.promise;

        return this.sitePlugins.isHandlerEnabledForCourse(
            courseId,
            this.origin.schema.restricttoenrolledcourses,
            this.initResult.restrict,
        );
    }
}
