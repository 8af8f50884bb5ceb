import { inject, Service } from '@angular/core';

import { CoreFilterDefaultHandler } from '@providers/filter/default-filter';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';

/** How the site's player describes a film. */
interface PlayerSetup {
    techOrder?: string[];
    sources?: { src?: string }[];
}

/** Shows films of a video service in that service's own frame: the site's player for them needs scripts of the site. */
@Service()
export class AddonFilterMediaPluginHandler extends CoreFilterDefaultHandler {
    override name = 'AddonFilterMediaPluginHandler';
    override filterName = 'mediaplugin';
    readonly needsMarks = true;

    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);

    override filter(text: string): string {
        if (!text.includes('video-js')) {
            return text;
        }
        const element = this.textUtils.convertToElement(text);
        element.querySelectorAll('video').forEach((video) => this.treatVideoFilters(video));

        return element.innerHTML;
    }

    private treatVideoFilters(video: HTMLVideoElement): void {
        if (!video.classList.contains('video-js')) {
            return;
        }

        const json = video.getAttribute('data-setup') || video.getAttribute('data-setup-lazy') || '{}';
        const setup = this.textUtils.parseJSON<PlayerSetup | null>(json, null);
        const url = setup?.techOrder?.[0] === 'youtube' ? this.urls.getYoutubeEmbedUrl(setup.sources?.[0]?.src) : undefined;
        if (!url) {
            return;
        }

        const frame = video.ownerDocument.createElement('iframe');
        const attributes = { id: video.id, src: url, frameborder: '0', allowfullscreen: '1', width: '100%', height: '300' };
        Object.entries(attributes).forEach(([name, value]) => frame.setAttribute(name, value));
        video.replaceWith(frame);
    }
}
