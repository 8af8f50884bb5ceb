import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreSite } from '../site';
import { CoreConfigConstants } from '@configconstants';
import { CoreUrlUtils } from '../utils/url';
import { CoreWSProvider } from '../ws';

import { CoreSiteLocalMobileResult } from './records';

interface CheckAnswer {
    code?: number | string;
    error?: string;
    errorcode?: string;
    coresupported?: number | boolean;
}

/** What a refusal means, by its code. */
const REFUSALS: Record<number, string> = {
    1: 'core.login.siteinmaintenance',
    2: 'core.login.webservicesnotenabled',
    4: 'core.login.mobileservicesnotenabled',
};

/** The code for a site whose extended service is off while the standard one works. */
const ONLY_STANDARD_SERVICE = 3;

/** Asks a site for the extended service that some have. */
export class CoreSiteLocalMobile {
    private readonly ws = inject(CoreWSProvider);
    private readonly translate = inject(TranslateService);

    constructor(private readonly site: CoreSite) {}

    async check(retrying = false): Promise<CoreSiteLocalMobileResult> {
        const service = CoreConfigConstants.wsextservice;
        if (!service) {
            return { code: 0 };
        }

        const response = await this.ws
            .sendHTTPRequest<CheckAnswer>(`${this.site.siteUrl}/local/mobile/check.php`, { method: 'post', data: { service } })
            .catch(() => undefined);
        const answer = response?.body;
        if (!answer) {
            // Most sites have no such page.
            return { code: 0 };
        }
        if (answer.errorcode === 'requirecorrectaccess') {
            if (retrying) {
                throw answer.error;
            }
            this.site.siteUrl = CoreUrlUtils.instance.addOrRemoveWWW(this.site.siteUrl);

            return this.check(true);
        }

        const code = parseInt(String(answer.code), 10);
        if (Number.isNaN(code)) {
            return { code: 0, warning: 'core.login.localmobileunexpectedresponse' };
        }
        if (!answer.error) {
            return { code, service, coreSupported: !!answer.coresupported };
        }
        if (code === ONLY_STANDARD_SERVICE) {
            return { code: 0 };
        }
        throw this.translate.instant(REFUSALS[code] ?? 'core.unexpectederror');
    }
}
