import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { NavController } from '@navigation/nav-controller';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { toId } from '@singletons/to-id';

import { AddonModGlossaryProvider } from './glossary';

type Params = Record<string, string>;

const FEATURE_NAME = 'CoreCourseModuleDelegate_AddonModGlossary';

const getEntryId = ({ mode, hook, eid }: Params): number | undefined => toId(mode === 'entry' ? hook : eid);

/** Opens links to one entry. Those to the whole glossary look alike, so this one is asked first. */
@Service()
export class AddonModGlossaryEntryLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonModGlossaryEntryLinkHandler';
    override priority = 50;
    override featureName = FEATURE_NAME;
    override pattern = /\/mod\/glossary\/(showentry|view)\.php.*([?&](eid|g|mode|hook)=\d+)/;

    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly glossaries = inject(AddonModGlossaryProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);

    override getActions(_siteIds: string[], _url: string, params: Params, courseId?: number): CoreContentLinksAction[] {
        return [{ action: (siteId, nav) => this.open(getEntryId(params)!, courseId, siteId, nav) }];
    }

    override isEnabled(_siteId: string, _url: string, params: Params): boolean {
        return !!getEntryId(params);
    }

    private async open(entryId: number, knownCourseId?: number, siteId?: string, nav?: NavController): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            const courseId = knownCourseId ?? (await loading.orCancel(this.findCourse(entryId, siteId)));
            await this.links.goInSite(nav, 'AddonModGlossaryEntryPage', { courseId, entryId }, siteId);
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'addon.mod_glossary.errorloadingentry', true);
        } finally {
            loading.dismiss();
        }
    }

    private async findCourse(entryId: number, siteId?: string): Promise<number> {
        const { entry } = await this.glossaries.getEntry(entryId, { siteId });
        const { course } = await this.courses.getModuleBasicInfoByInstance(entry.glossaryid, 'glossary', siteId);

        return course;
    }
}

/** Opens links to the form for a new entry. */
@Service()
export class AddonModGlossaryEditLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonModGlossaryEditLinkHandler';
    override featureName = FEATURE_NAME;
    override pattern = /\/mod\/glossary\/edit\.php.*([?&]cmid=\d+)/;

    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);

    override getActions(_siteIds: string[], _url: string, params: Params): CoreContentLinksAction[] {
        return [{ action: (siteId, nav) => this.open(toId(params['cmid'])!, siteId, nav) }];
    }

    override isEnabled(_siteId: string, _url: string, params: Params): boolean {
        // With an id it is an entry that is there already, which only the site can change.
        return !!toId(params['cmid']) && !toId(params['id']);
    }

    private async open(cmId: number, siteId?: string, nav?: NavController): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            const { course } = await loading.orCancel(this.courses.getModuleBasicInfo(cmId, siteId));
            await this.links.goInSite(nav, 'AddonModGlossaryEditPage', { courseId: course, cmId }, siteId);
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
        } finally {
            loading.dismiss();
        }
    }
}
