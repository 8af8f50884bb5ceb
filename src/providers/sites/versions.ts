import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { VANTOR_PROVIDER } from '../../config/vantor-provider';
import { CoreSite, CoreSiteInfo } from '../site';

import { CoreSiteLoginError } from './records';

/** The first version of the oldest release that the app works with. */
const MINIMUM_VERSION = 2016052300;

/** What the check of a site's version and edition gives. */
export const CoreSiteVersionOutcome = {
    valid: 1,
    invalid: -1,
    /** The site needs the general app. */
    brelvoApp: 2,
    /** The site needs the app for Vantor sites. */
    vantorApp: 3,
} as const;

/** Decides whether this app can work with a site. */
@Service()
export class CoreSiteVersions {
    private readonly translate = inject(TranslateService);
    private readonly isVantorApp = !!inject(VANTOR_PROVIDER, { optional: true });

    check(info?: CoreSiteInfo): number {
        if (!info || !isSupported(info)) {
            return CoreSiteVersionOutcome.invalid;
        }

        const isVantorSite = !!info.functions?.some(({ name }) => name === 'tool_program_get_user_programs');
        if (isVantorSite === this.isVantorApp) {
            return CoreSiteVersionOutcome.valid;
        }

        return isVantorSite ? CoreSiteVersionOutcome.vantorApp : CoreSiteVersionOutcome.brelvoApp;
    }

    /** Fails with what to tell the user unless the site passes the check. */
    require(info: CoreSiteInfo): void {
        const outcome = this.check(info);
        if (outcome !== CoreSiteVersionOutcome.valid) {
            throw this.getError(outcome);
        }
    }

    /** What to tell the user of a site that did not pass the check. */
    getError(outcome: number): CoreSiteLoginError {
        const errorcode =
            outcome === CoreSiteVersionOutcome.brelvoApp
                ? 'connecttobrelvoapp'
                : outcome === CoreSiteVersionOutcome.vantorApp
                  ? 'connecttovantorapp'
                  : 'invalidbrelvoversion';
        const message = this.translate.instant(`core.login.${errorcode}`, { $a: CoreSite.MINIMUM_BRELVO_VERSION });

        return new CoreSiteLoginError(message, { errorcode, loggedout: true });
    }
}

/** Turns an app version such as "3.9.4-beta" into a number that can be compared: 30904. Not a number when it is not one. */
export function convertVersionName(name: string): number {
    const parts = name.split('-')[0].split('.').slice(0, 3);

    return [0, 1, 2].reduce((value, i) => value * 100 + (i < parts.length ? Number(parts[i]) : 0), 0);
}

/** The number with which a release text begins, or an empty text. */
export function getReleaseNumber(release = ''): string {
    return /^\s*(\d+(\.\d+)*)/.exec(release)?.[1] ?? '';
}

/** A release, such as "3.1+ (Build: 20160523)", counts when the site gives no version. */
function isSupported({ version, release }: CoreSiteInfo): boolean {
    return (
        Number.parseInt(String(version), 10) >= MINIMUM_VERSION ||
        compareReleases(release ?? '', CoreSite.MINIMUM_BRELVO_VERSION) >= 0
    );
}

/** Compares the numbers with which two release texts begin, part by part: 3.10 is later than 3.9. */
function compareReleases(first: string, second: string): number {
    const [a, b] = [first, second].map((release) => getReleaseNumber(release).split('.').map(Number));
    for (let i = 0; i < Math.max(a.length, b.length); i++) {
        const difference = (a[i] ?? 0) - (b[i] ?? 0);
        if (difference) {
            return difference;
        }
    }

    return 0;
}
