import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { merge, take } from 'rxjs';

import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModLtiParam } from './lti';

/** The caption of the button, by which people could send the form themselves; it is not sent. */
const BUTTON = 'ext_submit';

/** Opens tools with what they are to know. That holds who the user is, signed: nothing of it stays on the device. */
@Service()
export class AddonModLtiLauncher {
    static readonly LAUNCHER_FILE_NAME = 'lti_launcher.html';

    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Gives whether the tool was opened. People may decide otherwise when their browser asks for another tap. */
    async launch(url: string, params: readonly AddonModLtiParam[]): Promise<boolean> {
        if (!this.urls.isHttpURL(url)) {
            throw this.translate.instant('addon.mod_lti.errorinvalidlaunchurl');
        }
        if (!this.app.isMobile()) {
            const fields = params.filter(({ name }) => name !== BUTTON);

            return this.utils.postInBrowser(
                url,
                fields.map(({ name, value }) => ({ name, value: String(value ?? '') })),
            );
        }

        // The browser over the app only takes addresses, so the form comes as a page that sends itself.
        const file = await this.files.writeFile(AddonModLtiLauncher.LAUNCHER_FILE_NAME, this.generateLauncher(url, params));
        const opened = this.utils.openInApp(file.toURL());
        if (opened) {
            merge(opened.on('loadstop'), opened.on('exit'))
                .pipe(take(1))
                .subscribe(() => void this.deleteLauncher());
        }

        return !!opened;
    }

    /** A page that posts the form as soon as it has loaded. */
    generateLauncher(url: string, params: readonly AddonModLtiParam[]): string {
        const escape = (text: unknown) => this.textUtils.escapeHTML(text as string);
        const fields = params.map(({ name, value }) =>
            name === BUTTON
                ? `    <input type="submit" value="${escape(value)}"/>`
                : `    <input type="hidden" name="${escape(name)}" value="${escape(value)}"/>`,
        );

        return [
            '<meta charset="utf-8">',
            `<form action="${escape(url)}" name="ltiLaunchForm" method="post" encType="application/x-www-form-urlencoded">`,
            ...fields,
            '</form>',
            '<script type="text/javascript">',
            '    window.onload = function() {',
            // A field may be called "submit".
            '        HTMLFormElement.prototype.submit.call(document.ltiLaunchForm);',
            '    };',
            '</script>',
            '',
        ].join('\n');
    }

    /** Never fails. */
    async deleteLauncher(): Promise<void> {
        await this.utils.ignoreErrors(this.files.removeFile(AddonModLtiLauncher.LAUNCHER_FILE_NAME));
    }
}
