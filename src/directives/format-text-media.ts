import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { AWAITED_SOURCE } from '@providers/utils/dom-html';
import { CoreIframeUtilsProvider } from '@providers/utils/iframe';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreWindow } from '@providers/window';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { confineEmbedded, getFramePath, getObjectAddress } from '@singletons/html/frames';
import { whenIdle } from '@singletons/idle';
import { CoreSiteFileAddress, readSiteAddress } from '@singletons/site-address';

import { CoreExternalContentTreatment } from './external-content-treatment';
import { fitImageMaps } from './image-maps';
import { replaceByButton } from './tapped-frame';

/** Whom a text belongs to. */
export interface CoreTextOwner {
    site?: CoreSite;
    component?: string;
    componentId?: string | number;
    navCtrl?: NavController;
}

/** How the site's editor aligns images. */
const ALIGNMENTS = [
    'vorn_image_button_right',
    'vorn_image_button_left',
    'vorn_image_button_text-top',
    'vorn_image_button_middle',
    'vorn_image_button_text-bottom',
];

const ADAPT_WIDTH = 'core-media-adapt-width';

/** The width in pixels below which a picture in a table tells nothing. */
const SMALLEST_IN_TABLE = 160;

/** In a table, a film or a recorder that is narrower tells and offers nothing. */
const SMALLEST_PLAYER = '200px';

/** What a picture has to leave beside it, or words break to fit in there. */
const ROOM_FOR_WORDS = '8rem';

/** Words go on beside a picture up to this width, however little room there is. */
const LARGEST_ICON = '4rem';

/** How many elements of a text are looked up together. */
const SLICE = 40;

/** Since this release sites have a player of their own for films of Vimeo, which works without an allowed address. */
const VIMEO_PLAYER_RELEASE = '3.4';

/** Makes images, players and frames of a site's text fit the screen and use the files on the device. */
@Service()
export class CoreFormatTextMedia {
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly externalContent = inject(CoreExternalContentTreatment);
    private readonly frames = inject(CoreIframeUtilsProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly urls = inject(CoreUrlUtilsProvider);

    /**
     * Prepares what is not yet in the page: addresses that are to be replaced are taken out, so that nothing loads twice.
     *
     * @returns What is to be done once it is in the page.
     */
    prepare(content: HTMLElement, owner: CoreTextOwner, adaptImages: boolean): () => void {
        const tasks: (() => void)[] = [];
        const addExternalContent = (element: Element) => tasks.push(this.addExternalContent(element, owner));

        this.completeAddresses(content, owner.site);
        content.querySelectorAll('object, embed').forEach((element) => this.replaceObject(element, owner.site));
        for (const frame of content.querySelectorAll('iframe')) {
            const address = frame.getAttribute('src') ?? '';
            if (
                readSiteAddress(address, owner.site?.getURL())?.kind === 'file' ||
                this.mimetypes.guessExtensionFromLink(address) === 'pdf'
            ) {
                // The site gives its files to the app alone, and browsers show no documents in a frame that cannot leave its place.
                this.replaceByLink(frame, address);
            }
        }
        if (owner.site?.canDownloadFiles() === false) {
            this.replaceFiles(content);
        }
        for (const image of content.querySelectorAll('img')) {
            image.loading = 'lazy';
            image.addEventListener('load', () => this.pictureShown(image), { once: true });
            addExternalContent(image);
            if (adaptImages) {
                this.adaptImage(image);
            }
        }
        fitImageMaps(content);
        for (const element of content.querySelectorAll('a[href], image, [style*="http" i]:not(img, audio, video)')) {
            // Most links lead to no file.
            const href = element.getAttribute('href') ?? element.getAttribute('xlink:href') ?? '';
            if (element.hasAttribute('style') || this.urls.isDownloadableUrl(href)) {
                addExternalContent(element);
            }
        }
        for (const media of content.querySelectorAll<HTMLMediaElement>('audio, video')) {
            this.treatMedia(media, addExternalContent);
        }
        for (const frame of content.querySelectorAll('iframe')) {
            const address = frame.getAttribute('src');
            if (address && CoreHtmlCleaner.isPageOfOthers(address)) {
                frame.removeAttribute('src');
                tasks.push(() => void this.treatFrame(frame, address, owner));
            } else {
                frame.remove();
            }
        }
        for (const player of content.querySelectorAll<HTMLElement>(':is(td, th) :is(audio, iframe, video)')) {
            // Beside words, browsers would shrink it as far as those are long.
            player.style.minWidth ||= `min(${SMALLEST_PLAYER}, ${getOwnWidth(player) || SMALLEST_PLAYER})`;
        }
        // Words in a table stay whole by themselves.
        for (const picture of content.querySelectorAll<HTMLElement>(':is(.core-adapted-img-container, figure):not(td *, th *)')) {
            keepWordsWhole(picture);
        }
        for (const table of content.querySelectorAll('table')) {
            if (!table.parentElement?.closest('table')) {
                const box = table.ownerDocument.createElement('div');
                box.className = 'core-table-box';
                this.dom.wrapElement(table, box);
                fitTable(table, box);
            }
        }

        return () => void runInSlices(tasks);
    }

    /** Authors write addresses as their site's pages know them. Here browsers would look for them at the address of the app. */
    private completeAddresses(content: HTMLElement, site?: CoreSite): void {
        if (!site) {
            return;
        }
        for (const frame of content.querySelectorAll('iframe[src=""]')) {
            const address = this.completePath(getFramePath(frame), site);
            if (address) {
                frame.setAttribute('src', address);
            }
        }
        for (const element of content.querySelectorAll('a[href], area[href], [data-open-window], [src^="/"], [poster^="/"]')) {
            for (const name of ['href', 'data-open-window', 'src', 'poster']) {
                const address = element.getAttribute(name)?.trim();
                if (
                    !address ||
                    address.startsWith('#') ||
                    this.urls.isAbsoluteURL(address) ||
                    this.urls.isLocalFileUrl(address)
                ) {
                    continue;
                }
                const whole = this.completePath(address, site);
                if (whole) {
                    element.setAttribute(name, whole);
                }
            }
        }
    }

    private completePath(path: string | null, site?: CoreSite): string | undefined {
        const address = path && site ? URL.parse(path, `${site.getURL()}/`)?.href : undefined;

        return address && this.urls.isHttpURL(address) ? address : undefined;
    }

    private pictureShown(image: HTMLImageElement): void {
        // Before, an empty box would shine in the dark. Smileys are made for any ground.
        if (!image.closest('.emoticon')) {
            image.classList.add('core-white-paper');
        }
        if (image.closest('td, th')) {
            // Beside words, browsers would shrink it as far as those are long.
            const { width, maxWidth, height } = image.style;
            const limits = [width, maxWidth].filter(isLength);
            // Its author has made it as small as it is.
            if (limits.every((limit) => limit.endsWith('px')) && (isLength(width) || !isLength(height))) {
                const smallest = Math.min(image.naturalWidth, SMALLEST_IN_TABLE, ...limits.map((limit) => parseInt(limit, 10)));
                image.style.minWidth = `${smallest}px`;
            }
        }
    }

    /** Puts an image into a box that keeps to the width of the text. */
    adaptImage(image: HTMLImageElement): void {
        const { style } = image;
        for (const side of ['width', 'height'] as const) {
            const size = image.getAttribute(side) ?? '';
            if (!Number.isNaN(parseInt(size, 10)) && (side === 'width' || (!style.width && !style.height))) {
                style[side] = parseInt(size, 10) + (size.includes('%') ? '%' : 'px');
            }
        }
        keepShape(image);

        const box = image.ownerDocument.createElement('span');
        box.className = 'core-adapted-img-container';
        const alignment = ALIGNMENTS.find((name) => image.classList.contains(name)) ?? '';
        box.style.cssFloat = style.cssFloat || (/(?:left|right)\b/i.exec(`${alignment} ${image.align}`)?.[0] ?? '');
        if (box.style.cssFloat && style.width.endsWith('%')) {
            // A part of the text, and not of the box.
            box.style.width = style.width;
            box.style.display = 'flex';
            style.width = '100%';
            style.minWidth = '0';
        } else if (style.display === 'block') {
            // Its margins may put it into the middle.
            box.style.display = 'block';
        }
        if (alignment) {
            box.classList.add(alignment);
        }
        this.dom.wrapElement(image, box);
    }

    private treatMedia(media: HTMLMediaElement, addExternalContent: (element: Element) => void): void {
        media.classList.add(ADAPT_WIDTH);
        if (!media.hasAttribute('preload')) {
            media.preload = 'metadata';
        }
        // On iPhones a film would leave the page for a player that fills the screen.
        media.setAttribute('playsinline', '');
        addExternalContent(media);

        for (const source of media.querySelectorAll('source')) {
            source.setAttribute('target-src', source.getAttribute('src') ?? '');
            source.removeAttribute('src');
            addExternalContent(source);
        }
        media.querySelectorAll('track').forEach(addExternalContent);

        // Using the player is no tap on the text.
        media.addEventListener('click', (event) => event.stopPropagation());
    }

    /** Takes out the address of an element that is to be looked up, and gives the step that looks it up. */
    private addExternalContent(element: Element, { site, component, componentId }: CoreTextOwner): () => void {
        const src = element.getAttribute('src');
        const isLoaded = ['IMG', 'AUDIO', 'VIDEO', 'TRACK'].includes(element.tagName.toUpperCase());
        const isReplaced = isLoaded && !!src && this.urls.isHttpURL(src) && !this.urls.isLocalFileUrl(src);
        const poster = element.getAttribute('poster');
        if (isReplaced) {
            element.removeAttribute('src');
            element.setAttribute(AWAITED_SOURCE, '');
        }

        return async () => {
            const isTreated = await this.externalContent.treat(element, {
                siteId: site?.getId(),
                component,
                componentId,
                src,
                href: element.getAttribute('href') ?? element.getAttribute('xlink:href'),
                targetSrc: element.getAttribute('target-src'),
                poster,
            });
            if (isReplaced && !isTreated) {
                element.setAttribute('src', src);
            }
            element.removeAttribute(AWAITED_SOURCE);
            if (!element.isConnected) {
                // Nothing will come of it, which somebody may be waiting to hear.
                element.dispatchEvent(new Event('error'));
            }
        };
    }

    /** Objects would get round the limits of frames. Their files open from a link, and their pages in a frame. */
    private replaceObject(element: Element, site?: CoreSite): void {
        const address = this.completePath(getObjectAddress(element), site) ?? getObjectAddress(element);
        if (!address || !CoreHtmlCleaner.isPageOfOthers(address)) {
            element.replaceWith(...element.childNodes);
        } else if (this.urls.isDownloadableUrl(address)) {
            this.replaceByLink(element, address);
        } else {
            const frame = element.ownerDocument.createElement('iframe');
            for (const name of ['class', 'height', 'id', 'style', 'title', 'width']) {
                if (element.hasAttribute(name)) {
                    frame.setAttribute(name, element.getAttribute(name)!);
                }
            }
            frame.setAttribute('src', address);
            confineEmbedded(frame);
            element.replaceWith(frame);
        }
    }

    /** Pictures and players of a site that hands its files to browsers only: they may be what a task is about, and open there. */
    private replaceFiles(content: HTMLElement): void {
        for (const element of content.querySelectorAll('img, audio, video')) {
            const addresses = [element, ...element.querySelectorAll('source')].flatMap((part) => part.getAttribute('src') || []);
            if (addresses.length && addresses.every((address) => this.urls.isPluginFileUrl(address))) {
                const { area, component } = readSiteAddress(addresses[0]) as CoreSiteFileAddress;
                if (component === 'user' && area === 'icon') {
                    // Beside it stands whom it shows.
                    element.remove();
                } else {
                    const name = element.getAttribute('alt') || element.getAttribute('title');
                    const link = this.replaceByLink(element, addresses[0], name);
                    if (link.parentElement?.closest('a')) {
                        // It would keep people from where the one around it leads.
                        link.replaceWith(...link.childNodes);
                    }
                }
            }
        }
    }

    private replaceByLink(element: Element, address: string, name?: string | null): HTMLAnchorElement {
        const link = element.ownerDocument.createElement('a');
        link.href = address;
        link.textContent =
            name?.trim() || this.textUtils.decodeURIComponent(this.urls.getLastFileWithoutParams(address.split('#')[0]));
        element.replaceWith(link);

        return link;
    }

    private async treatFrame(frame: HTMLIFrameElement, address: string, { site, navCtrl }: CoreTextOwner): Promise<void> {
        const currentSite = this.sites.getCurrentSite();
        if (currentSite && readSiteAddress(address, currentSite.getURL())?.kind !== 'elsewhere') {
            // People are logged in there, and may do something with one tap. Few browsers know them in a frame.
            replaceByButton(
                frame,
                this.translate.instant('core.show'),
                () => void currentSite.openInBrowserWithAutoLogin(address),
            );

            return;
        }
        frame.classList.add(ADAPT_WIDTH);
        const url = await this.frames.findFrameAddress(this.findFrameUrl(frame, address, site));
        if (!url) {
            replaceByButton(frame, address, () => void CoreWindow.open(address, undefined, { navCtrl }));

            return;
        }
        frame.src = url;
        this.frames.treatFrame(frame, false, navCtrl);
    }

    /** Films of Vimeo play in the site's own player. */
    private findFrameUrl(frame: HTMLIFrameElement, address: string, site?: CoreSite): string {
        const video = address.match(/^https?:\/\/player\.vimeo\.com\/video\/(\d+)/)?.[1];
        if (!video || !site?.isVersionGreaterEqualThan(VIMEO_PLAYER_RELEASE)) {
            return address;
        }

        const width = frame.getAttribute('width') || frame.offsetWidth || window.innerWidth;
        const height = frame.getAttribute('height') || frame.offsetHeight || width;
        const player = this.textUtils.concatenatePaths(site.getURL(), '/media/player/vimeo/wsplayer.php?video=');
        const size = site.isVersionGreaterEqualThan('3.7') ? '' : `&width=${width}&height=${height}`;
        frame.width ||= String(width);
        frame.height ||= String(height);
        this.fillResponsiveBox(frame);

        return `${player}${video}&token=${site.getToken()}${size}`;
    }

    /** In a box that follows the width of the screen, the player's own frame must follow too. */
    private fillResponsiveBox(frame: HTMLIFrameElement): void {
        if (!frame.parentElement?.classList.contains('embed-responsive')) {
            return;
        }

        frame.addEventListener('load', () => {
            const { document: page } = this.frames.getContentWindowAndDocument(frame);
            const style = page?.createElement('style');
            if (page && style) {
                style.textContent = 'iframe { width: 100%; height: 100%; }';
                page.head.append(style);
            }
        });
    }
}

/** Authors give tables the width of their own screen. In Safari, `max-width` does nothing about that. */
function fitTable(table: HTMLTableElement, box: HTMLElement): void {
    const own = getOwnWidth(table);
    if (own) {
        const room = table.ownerDocument.createElement('div');
        table.before(room);
        room.append(table);
        box.classList.add('core-sized-table');
        box.style.setProperty('--core-table-width', own);
        table.style.width = `min(100%, ${own})`;
        // Its columns could become narrower than their words.
        table.style.tableLayout = '';
    }
}

/** Beside a picture that leaves them too little room, some browsers break words anywhere. A margin over all of that sends them below it. */
function keepWordsWhole(picture: HTMLElement): void {
    const { style } = picture;
    const image = picture.querySelector('img');
    const side = { left: 'margin-right', right: 'margin-left' }[style.cssFloat];
    if (!image || !side || isInDividedLine(picture)) {
        return;
    }
    const setMargin = () => {
        const { marginLeft, marginRight, maxWidth, width } = image.style;
        const margins = [marginLeft, marginRight].map((margin) => (isLength(margin) ? margin : `${image.hspace}px`));
        const taken = style.width || width || `min(${image.naturalWidth}px, ${isLength(maxWidth) ? maxWidth : '100%'})`;
        const room = `(${['100%', taken, ...margins].join(' - ')})`;
        const own = style.getPropertyValue(side) || (picture.matches('[class*="vorn_"]') ? 'var(--core-space-3)' : '0px');
        // A button or tile with an icon may be only as wide as its words. They belong beside it.
        const isLarge = `(${taken} - ${LARGEST_ICON}) * 999`;
        style.setProperty(side, `max(${own}, min(${room}, (${ROOM_FOR_WORDS} - ${room}) * 999, ${isLarge}))`);
    };
    if (style.width || image.style.width) {
        setMargin();
    } else {
        image.addEventListener('load', setMargin, { once: true });
    }
}

/** Whether its author has divided the line between a picture and what stands beside it. */
function isInDividedLine(picture: HTMLElement): boolean {
    const getPart = (element: Element | null) =>
        element instanceof HTMLElement && element.style.width.endsWith('%') ? parseFloat(element.style.width) : NaN;

    return [picture.previousElementSibling, picture.nextElementSibling].some(
        (beside) => getPart(picture) + getPart(beside) <= 100,
    );
}

/** Where the screen leaves a picture less width than its author gave it, it becomes lower too. */
function keepShape(image: HTMLImageElement): void {
    const { style } = image;
    const height = style.height.endsWith('px') ? parseFloat(style.height) : 0;
    if (height && style.width.endsWith('px')) {
        style.aspectRatio = `${parseFloat(style.width)} / ${height}`;
        style.height = '';
    } else if (height && !style.width) {
        const setWidth = () => {
            if (image.naturalHeight) {
                style.width = `${(height * image.naturalWidth) / image.naturalHeight}px`;
                style.height = '';
            }
        };
        image.addEventListener('load', setWidth, { once: true });
    }
}

/** The width that its author gave an element, unless that is a part of what is around. */
function getOwnWidth(element: HTMLElement): string {
    const width = element.getAttribute('width') ?? '';
    const own = element.style.width || (isLength(width) ? `${parseInt(width, 10)}px` : '');

    return isLength(own) ? own : '';
}

/** Whether a size is given, and not as a part of what is around. */
const isLength = (size: string) => /\d/.test(size) && !size.includes('%');

/** The first screen at once, and the rest of a text with thousands of images as the page has time for it. */
async function runInSlices(tasks: (() => void)[]): Promise<void> {
    for (let start = 0; start < tasks.length; start += SLICE) {
        tasks.slice(start, start + SLICE).forEach((task) => task());
        if (start + SLICE < tasks.length) {
            await whenIdle(200);
        }
    }
}
