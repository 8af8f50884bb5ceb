import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIframeComponent } from '@components/iframe/iframe';
import { isShownByOption, readDisplayOptions } from '@core/activity/classes/display-options';
import { CoreCourseModuleMainResourceComponent } from '@core/activity/classes/module-main-resource-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreCourseOpenerComponent } from '@core/activity/components/opener/opener';
import { CoreNamePipe } from '@pipes/name';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreWSError } from '@providers/ws';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreConstants } from '@singletons/constants';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { readSiteAddress } from '@singletons/site-address';

import { AddonModUrlProvider, AddonModUrlUrl } from '../../providers/url';
import { AddonModUrlHelperProvider } from '../../providers/url-helper';

/** How a link is shown; `link` says only where it leads. */
type Kind = 'frame' | 'image' | 'video' | 'audio' | 'link';

/** A link: what it leads to, or where it leads. */
@Component({
    selector: 'addon-mod-url-index',
    templateUrl: './index.html',
    styles: `
        .addon-mod-url-media {
            display: block;
            max-width: min(960px, 100% - 2 * var(--core-space-4));
            margin: var(--core-space-4) auto 0;
        }

        audio.addon-mod-url-media {
            width: 100%;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNamePipe, CoreCourseActivityComponent, CoreCourseOpenerComponent, CoreIframeComponent, TranslatePipe],
})
export class AddonModUrlIndexComponent extends CoreCourseModuleMainResourceComponent {
    readonly component = AddonModUrlProvider.COMPONENT;

    protected readonly kind = signal<Kind>('link');
    protected readonly url = signal('');
    protected readonly name = signal('');
    protected readonly displayDescription = signal(true);

    private readonly helper = inject(AddonModUrlHelperProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly urls = inject(AddonModUrlProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.urls.logView(id, name, this.siteId);
    }

    protected override invalidateContent(): Promise<unknown> {
        return this.utils.allPromises([
            this.urls.records.invalidate(this.courseId(), this.siteId),
            this.courseProvider.invalidateModule(this.module()!.id, this.siteId, 'url'),
        ]);
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        const module = this.module()!;
        const [record] = await Promise.all([this.findRecord(this.urls.records), this.loadModuleContents(module, refresh)]);
        const address = module.contents?.[0]?.fileurl ?? '';
        if (!address || !CoreHtmlCleaner.isSafeLink(address)) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_url.noaddress'));
        }
        this.description.set(record?.intro || module.description || '');
        this.displayDescription.set(
            isShownByOption(readDisplayOptions<{ printintro: unknown }>(record?.displayoptions).printintro),
        );
        this.name.set(record?.name || module.name);
        this.dataRetrieved.emit(record ?? module);

        // Authors may write any scheme, and some would run in the app.
        const kind = this.urlUtils.isHttpURL(address) ? this.getKind(record) : 'link';
        const site = await this.sitesProvider.getSite(this.siteId);
        this.url.set(address);
        // Few sites let anybody frame them, and few browsers know people there.
        const isFramed = kind === 'frame' && readSiteAddress(address, site.getURL())?.kind === 'elsewhere';
        this.kind.set(kind === 'frame' && !isFramed ? 'link' : kind);
    }

    protected async go(tapped: Element): Promise<void> {
        void this.helper.logView(this.module()!, this.courseId(), this.siteId);
        await this.helper.open(this.url(), tapped);
    }

    private getKind(record: AddonModUrlUrl | undefined): Kind {
        const display = this.urls.getFinalDisplayType(record);
        const extension = this.mimetypes.guessExtensionFromLink(record?.externalurl ?? '');
        if (display !== CoreConstants.RESOURCELIB_DISPLAY_EMBED) {
            // Browsers show no documents in a frame that cannot leave its place.
            return display === CoreConstants.RESOURCELIB_DISPLAY_FRAME && extension !== 'pdf' ? 'frame' : 'link';
        }

        return (
            (['image', 'video', 'audio'] as const).find((kind) =>
                this.mimetypes.isExtensionInGroup(extension, [`web_${kind}`]),
            ) ?? 'frame'
        );
    }
}
