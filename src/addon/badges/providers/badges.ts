import { inject, Service } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreSitesReadingStrategy } from '@providers/sites/records';

/** A skill that a badge stands for. */
export interface AddonBadgesAlignment {
    targetname?: string;
    targeturl?: string;
    targetdescription?: string;
}

/** A badge that somebody earned. What else the site sends passes through. */
export interface AddonBadgesBadge {
    /** Tells it from all other badges that were issued. */
    uniquehash: string;
    name: string;
    description?: string;
    /** Address of its picture. */
    badgeurl?: string;
    imagecaption?: string;
    /** Seconds. */
    dateissued: number;
    /** 0 or absent when it does not expire. */
    dateexpire?: number | null;
    /** 0 or absent for a badge of the site. */
    courseid?: number | null;
    issuername?: string;
    issuerurl?: string;
    issuercontact?: string | null;
    version?: string;
    alignment?: AddonBadgesAlignment[];
    /** What older sites call the alignment. */
    competencies?: AddonBadgesAlignment[];
    endorsement?: { issuername?: string; issuerurl?: string; claimcomment?: string };
    relatedbadges?: { id?: number; name: string }[];
}

/** Reads the badges that people earned. */
@Service()
export class AddonBadgesProvider {
    static readonly ROOT_CACHE_KEY = 'bvaBadges:';

    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonBadgesProvider');
    private readonly sites = inject(CoreSitesProvider);

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);

        return (
            site.canUseAdvancedFeature('enablebadges') &&
            site.wsAvailable('core_course_get_user_navigation_options') &&
            site.wsAvailable('core_badges_get_user_badges')
        );
    }

    /** @param courseId 0 for the badges of the site. */
    async getUserBadges(
        courseId: number,
        userId: number,
        siteId?: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonBadgesBadge[]> {
        this.logger.debug(`Get badges for course ${courseId}`);
        const site = await this.sites.getSite(siteId);
        const { badges } = await site.read<{ badges: AddonBadgesBadge[] }>(
            'core_badges_get_user_badges',
            { courseid: courseId, userid: userId },
            {
                cacheKey: this.getBadgesCacheKey(courseId, userId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                shape: { badges: [{ uniquehash: '', name: '', 'badgeurl?': '', dateissued: 0 }] },
                ...this.sites.getReadingStrategyPreSets(readingStrategy),
            },
        );

        return badges.map(({ alignment: own, ...badge }) => {
            const alignment = own ?? badge.competencies;
            const isBroken = !alignment || (alignment.length > 0 && alignment[0].targetname === undefined);

            return isBroken ? badge : { ...badge, alignment };
        });
    }

    async invalidateUserBadges(courseId: number, userId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getBadgesCacheKey(courseId, userId));
    }

    protected getBadgesCacheKey(courseId: number, userId: number): string {
        return `${AddonBadgesProvider.ROOT_CACHE_KEY}badges:${courseId}:${userId}`;
    }
}
