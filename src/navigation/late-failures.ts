import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';

/** Tells people who have gone on to something else that a change has failed which they take for done. */
@Service()
export class CoreLateFailures {
    private readonly app = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);

    /**
     * @param what Key or text that says what was not done: where people are by now, nothing else does.
     * @param siteId The account in which they wanted it. Nobody hears of it in another one.
     */
    async tell(error: unknown, what: string, siteId: string): Promise<void> {
        if (this.domUtils.getErrorMessage(error) === null) {
            return;
        }
        await this.untilFree(siteId);
        const reason = this.textUtils.getErrorMessageFromError(error);
        void this.domUtils.showErrorModal(this.textUtils.buildSeveralParagraphsMessage([this.translate.instant(what), reason]));
    }

    /** Completes once they are in the account, on a page that can be left at any time: not in an exam, nor in a form. */
    private async untilFree(siteId: string): Promise<void> {
        for (;;) {
            const entering = new Promise((resolve) =>
                document.addEventListener('ionViewDidEnter', resolve, { capture: true, once: true }),
            );
            const nav = this.app.getRootNavController().getActiveChild();
            await nav.settled();
            if (this.sites.isCurrentSite(siteId) && !nav.mayRefuse()) {
                return;
            }
            await entering;
        }
    }
}
