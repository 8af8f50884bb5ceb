import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';

import { CoreLangProvider } from '@providers/lang';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { quoteName } from '@providers/utils/quote-name';
import { CoreTextUtilsProvider } from '@providers/utils/text';

/** What is to happen to an account: the question, and the button that says yes. */
const QUESTIONS = {
    delete: ['core.login.confirmdeletewaiting', 'core.login.deleteallthesame'],
    logOut: ['core.login.confirmlogoutwaiting', 'core.login.logoutallthesame'],
} as const;

/** Lets nobody leave behind, without knowing it, what their site has not got yet. */
@Service()
export class CoreLoginUnsentWork {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly lang = inject(CoreLangProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly waitingWork = inject(CoreWaitingWork);

    /**
     * Whether the user goes on although work of an account waits. It can be sent first. Fails when they would rather not; gives false when
     * nothing waits.
     */
    async confirm(siteId: string, fate: keyof typeof QUESTIONS): Promise<boolean> {
        // Where nobody can tell, whoever logs out loses nothing.
        const waiting = await this.waitingWork.find(siteId).catch((error) => (fate === 'delete' ? Promise.reject(error) : []));
        if (!waiting.length) {
            return false;
        }
        const [site, canSend] = await Promise.all([this.sites.getSite(siteId), this.waitingWork.canSend(siteId)]);
        const [question, goOn] = QUESTIONS[fate];
        const work = new Intl.ListFormat(await this.lang.getCurrentLanguage(), { type: 'unit' }).format(waiting);
        const names = {
            sitename: quoteName(site.getSiteName()),
            fullname: quoteName(site.getInfo()?.fullname),
            work: this.textUtils.escapeHTML(work),
        };
        const alert = await this.domUtils.showAlertWithOptions({
            message: this.translate.instant(question, names),
            buttons: [
                { text: this.translate.instant('core.cancel'), role: 'cancel' },
                { text: this.translate.instant(goOn), role: 'destructive' },
                ...(canSend ? [{ text: this.translate.instant('core.login.sendfirst'), role: 'send' }] : []),
            ],
        });
        const { role } = await firstValueFrom(alert.willDismiss);
        if (role !== 'send') {
            if (role === 'destructive') {
                return true;
            }
            throw this.domUtils.createCanceledError();
        }

        const modal = this.domUtils.showModalLoading('core.sending', true);
        try {
            // With a site that says nothing they may choose again.
            await modal.orCancel(this.waitingWork.execute(siteId, true));
        } finally {
            void modal.dismiss();
        }

        return this.confirm(siteId, fate);
    }
}
