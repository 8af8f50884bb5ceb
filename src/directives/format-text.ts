import { Directive, effect, ElementRef, inject, input, OnDestroy, output, untracked, ViewContainerRef } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreModals } from '@navigation/modals';
import { CoreSite } from '@providers/site';
import { CoreFilterDelegate } from '@providers/filter/delegate';
import { CoreFilterProvider, CoreFilterRecord, CoreFilterTextOptions } from '@providers/filter/filter';
import { CoreFilterHelperProvider } from '@providers/filter/filter-helper';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { convertToElement } from '@providers/utils/dom-html';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { replaceTags } from '@singletons/html/tags';
import { getPictureSize } from '@singletons/picture-size';

import { COLOURED } from './coloured';
import { CoreFormatTextMedia } from './format-text-media';
import { CoreLinkOpener } from './link-opener';
import { CoreShownText } from './shown-text';
import { followTextSize } from './text-size';

/** A text that is ready to be put into the page. */
export interface CoreFormattedContents {
    div: HTMLElement;
    /** What it was made of. */
    html: string;
    filters: CoreFilterRecord[];
    options: CoreFilterTextOptions;
    site?: CoreSite;
}

/** Windows narrower or lower than this are a phone's. */
const SMALL_WINDOW = 576;

/** What may be wider than a phone, and cannot be folded. */
const WIDE = '[style*="width" i], [style*="nowrap" i], [style*="white-space" i]:not([style*="pre-" i]), [nowrap], svg';

const DRAWINGS = 'svg, [src^="data:image/svg" i]';

/** What somebody taps for its own sake, and not to read on. */
const CONTROLS = 'button, input, select, textarea, label, summary';

/** A text in which no filter finds anything to do: it has neither tags nor formulas. Such texts show at once. */
function isPlainText(text: string): boolean {
    return /^[^<>&\\$`{}[\]\n\r]+$/.test(text);
}

/** Signs with which formulas and marks of languages begin. */
const MARKS = /[\\$`{}[\]]/;

/** Whether there is nothing in a text but words, paragraphs and emphasis, as in most messages and posts. */
function isSimpleText(text: string): boolean {
    return CoreHtmlCleaner.isSimple(text) && !MARKS.test(text);
}

/** Whether a text can be read before it is known which filters the site has. */
export const isShownAtOnce = (text: string): boolean => isPlainText(text) || isSimpleText(text);

/** Shows a text of a site: filtered, cleaned, with its images, films, frames and links at home in the app. */
@Directive({
    selector: 'core-format-text',
    host: {
        // Authors write in other languages than the app speaks.
        dir: 'auto',
        '(click)': 'elementClicked($event)',
    },
})
export class CoreFormatTextDirective implements OnDestroy {
    readonly text = input<string | null>();
    readonly siteId = input<string>();
    readonly component = input<string>();
    readonly componentId = input<string | number>();
    /** Whether only the plain text is shown. */
    readonly clean = input<unknown>();
    /** Whether line breaks of a plain text become spaces. */
    readonly singleLine = input<unknown>();
    /** The height in pixels above which the text is shortened. */
    readonly maxHeight = input<number | string>();
    /** Whether a tap opens the whole text in a page of its own. */
    readonly fullOnClick = input<unknown>();
    readonly fullTitle = input<string>();
    /** Whether images are kept to the width of the screen. Default true. */
    readonly adaptImg = input<unknown>(true);
    /** Whether the filters of the context are applied. By default they are if there is a context. */
    readonly filter = input<unknown>();
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();
    readonly courseId = input<number>();
    /** Whether the site has not filtered the text yet: what somebody wrote and has not sent, for one. */
    readonly wsNotFiltered = input<unknown>();
    /** Whether it may hold drawings, which can keep a browser busy: not where anybody may write to anybody. Default true. */
    readonly drawings = input(true);
    /** Emitted whenever the text stands in the page. */
    readonly afterRender = output<void>();

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly viewContainerRef = inject(ViewContainerRef);
    private readonly getNav = injectOpeningNav();
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly filterDelegate = inject(CoreFilterDelegate);
    private readonly filterHelper = inject(CoreFilterHelperProvider);
    private readonly filterProvider = inject(CoreFilterProvider);
    private readonly links = inject(CoreLinkOpener);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFormatTextDirective');
    private readonly media = inject(CoreFormatTextMedia);
    private readonly sites = inject(CoreSitesProvider);
    private readonly modals = inject(CoreModals);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    private readonly shown = new CoreShownText(this.element);
    private showMoreDisplayed = false;
    private sizes?: ResizeObserver;
    private loadingChangedListener?: CoreEventObserver;
    /** Counts renders: what an earlier one finds out late is dropped. */
    private lastRender = 0;

    constructor() {
        this.element.classList.add('opacity-hide');
        effect(() => {
            for (const readInput of [this.text, this.siteId, this.clean, this.singleLine, this.maxHeight, this.filter]) {
                readInput();
            }
            for (const readInput of [
                this.contextLevel,
                this.contextInstanceId,
                this.adaptImg,
                this.fullOnClick,
                this.wsNotFiltered,
            ]) {
                readInput();
            }
            untracked(() => void this.formatAndRenderContents());
        });
    }

    ngOnDestroy(): void {
        this.lastRender++;
        this.loadingChangedListener?.off();
        this.sizes?.disconnect();
    }

    async formatAndRenderContents(): Promise<void> {
        const render = ++this.lastRender;
        const isNewest = (): boolean => render === this.lastRender;
        this.element.classList.toggle('core-plain-text', this.isSet(this.clean()));
        if (!this.text()) {
            if (await this.shown.follow('', convertToElement(''))(isNewest)) {
                this.finishRender();
            }

            return;
        }

        const maxHeight = Number(this.maxHeight()) || 0;
        if (maxHeight && !this.element.hasAttribute('maxHeight')) {
            this.element.setAttribute('maxHeight', String(maxHeight));
        }
        if (!this.element.hasAttribute('singleLine')) {
            this.element.setAttribute('singleLine', String(this.isSet(this.singleLine())));
        }

        const text = this.text()!.trim();
        const isPlain = isPlainText(text);
        if (isPlain || (!this.isSet(this.clean()) && isSimpleText(text))) {
            // Such texts can be read while the site is still asked which filters there are.
            const content = convertToElement('');
            content.append(isPlain ? text : CoreHtmlCleaner.cleanToFragment(text));
            const isPut = this.shown.follow(text, content)(isNewest);
            this.element.classList.remove('opacity-hide', 'core-wide-text');
            // Before that, it does not stand in the page yet.
            if (!(await isPut) || !isNewest()) {
                return;
            }
            this.limitHeight(maxHeight);
            if (this.filterDelegate.needsMarks()) {
                this.finishRender();

                return;
            }
        }

        const { div, html, filters, options, site } = await this.formatContents();
        if (!isNewest()) {
            return;
        }

        const owner = { site, component: this.component(), componentId: this.componentId(), navCtrl: this.getNav() };
        const isWide = !!div.querySelector(WIDE);
        const put = this.shown.follow(html, div);
        const treatMedia = this.media.prepare(div, owner, this.isSet(this.adaptImg()));
        if (!(await put(isNewest)) || !isNewest()) {
            return;
        }
        // Media that follow the width would falsify the height.
        this.element.classList.add('core-disable-media-adapt');
        this.element.classList.toggle('core-wide-text', isWide);

        this.limitHeight(maxHeight);
        treatMedia();
        this.dom.handleBootstrapTooltips(this.element);
        this.addMagnifyingGlasses();

        if (options.filter) {
            // Typesetting and the like take their time; the text can be read meanwhile.
            this.filterDelegate
                .handleHtml(
                    this.element,
                    filters,
                    this.viewContainerRef,
                    options,
                    [],
                    owner.component,
                    owner.componentId,
                    site?.getId(),
                )
                .catch((error) => this.logger.error('Error handling HTML', error));
        }

        this.element.classList.remove('core-disable-media-adapt');
        this.finishRender();
    }

    /** Filters and cleans the text. When a filter fails, the text is shown without. */
    async formatContents(): Promise<CoreFormattedContents> {
        const text = this.text()?.trim() ?? '';
        const options: CoreFilterTextOptions = {
            courseId: this.courseId(),
            filter: false,
            wsNotFiltered: this.isSet(this.wsNotFiltered()),
        };
        const site = await this.utils.ignoreErrors(this.sites.getSite(this.siteId()));
        const [contextLevel, instanceId] = [this.contextLevel(), this.contextInstanceId()];
        const wantsFilter = this.filter() === undefined || this.isSet(this.filter());

        let filters: CoreFilterRecord[] = [];
        let html = text;
        if (site && wantsFilter && contextLevel && instanceId !== undefined) {
            try {
                filters = await this.filterHelper.getFilters(contextLevel, instanceId, options, site.getId());
                html = await this.filterProvider.formatText(text, options, filters, site.getId());
            } catch (error) {
                this.logger.error('Error formatting a text', error);
            }
        }

        const div = convertToElement('');
        if (this.isSet(this.clean())) {
            this.fillWithPlainText(div, html);
            html = div.innerHTML;
        } else {
            div.append(CoreHtmlCleaner.cleanToFragment(html));
            followTextSize(div);
            if (!this.drawings()) {
                div.querySelectorAll(DRAWINGS).forEach((drawing) => drawing.remove());
            }
            if (div.querySelector(`${COLOURED}, svg`)) {
                const colours = await import('./author-colours').catch(() => undefined);
                colours?.followPalette(div);
            }
        }

        return { div, html, filters, options, site };
    }

    private limitHeight(maxHeight: number): void {
        const isSmallWindow = window.innerWidth < SMALL_WINDOW || window.innerHeight < SMALL_WINDOW;
        if (maxHeight && this.element.hasChildNodes() && (this.fullOnClick() || isSmallWindow)) {
            this.calculateHeight();
            this.listenToLoading();
        } else {
            this.hideShowMore();
        }
    }

    /** Shortens the text if it is too high, or if nobody can tell yet. */
    calculateHeight(): void {
        const maxHeight = this.getMaxHeight();
        const { style } = this.element;
        const initial = style.maxHeight;
        style.maxHeight = '';
        const height = this.dom.getElementHeight(this.element);
        style.maxHeight = initial;

        if (!height || height > maxHeight) {
            this.displayShowMore();
        } else {
            this.hideShowMore();
        }
        this.skipHiddenLinks();
        if (!height) {
            this.measureWhenShown();
        }
    }

    /** It grows with the text, so that the same lines are in sight at every size. */
    private getMaxHeight(): number {
        const textSize = parseFloat(getComputedStyle(document.documentElement).fontSize) || 16;

        return (Number(this.maxHeight()) * textSize) / 16;
    }

    /** On a page that is covered by another nothing has a height yet. */
    private measureWhenShown(): void {
        this.sizes?.disconnect();
        this.sizes = new ResizeObserver(() => {
            if (this.dom.getElementHeight(this.element)) {
                this.sizes?.disconnect();
                this.calculateHeight();
            }
        });
        this.sizes.observe(this.element);
    }

    displayShowMore(): void {
        if (this.showMoreDisplayed) {
            return;
        }

        const strip = document.createElement('div');
        strip.className = 'core-show-more';
        strip.setAttribute('role', 'button');
        strip.tabIndex = 0;
        strip.textContent = this.translate.instant('core.showmore');
        strip.addEventListener('keydown', (event) => {
            if (event.key === 'Enter' || event.key === ' ') {
                this.elementClicked(event);
            }
        });
        if (!this.isSet(this.fullOnClick())) {
            strip.setAttribute('aria-expanded', 'false');
        }
        this.element.append(strip);
        this.element.classList.toggle('core-expand-in-fullview', this.isSet(this.fullOnClick()));
        this.element.classList.add('core-text-formatted', 'core-shortened');
        this.element.style.maxHeight = `${this.getMaxHeight()}px`;
        this.showMoreDisplayed = true;
    }

    hideShowMore(): void {
        if (!this.showMoreDisplayed) {
            return;
        }

        this.element.querySelector(':scope > .core-show-more')?.remove();
        this.element.classList.remove('core-expand-in-fullview', 'core-text-formatted', 'core-shortened');
        this.element.style.maxHeight = '';
        this.showMoreDisplayed = false;
    }

    /** Gives images that are larger than the text a button that opens them whole. */
    addMagnifyingGlasses(): void {
        const images = this.element.querySelectorAll<HTMLImageElement>('.core-adapted-img-container > img');
        if (!images.length) {
            return;
        }

        const available = this.getElementWidth(this.element) || window.innerWidth;
        const add = (image: HTMLImageElement, own = image.naturalWidth, isMeasured = false) => {
            const width = parseInt(image.getAttribute('width') ?? '', 10) || own;
            if (width > available && !image.closest('a') && !image.parentElement!.querySelector('.core-image-viewer-icon')) {
                image.after(this.createMagnifyingGlass(image));
            } else if (!width) {
                // Images come as they scroll into view.
                image.addEventListener('load', () => add(image), { once: true });
            } else if (!isMeasured && image.getBoundingClientRect().width >= available - 1) {
                // A drawing that fills the text may be wider than it says.
                void getPictureSize(image).then((size) => add(image, size.width, true));
            }
        };
        images.forEach((image) => add(image));
    }

    protected elementClicked(event: Event): void {
        const target = event.target as Element;
        const link = target.closest('a, area, [data-open-window]');
        if (event.defaultPrevented) {
            return;
        }
        if (link && this.element.contains(link)) {
            void this.links.click(event, link, { capture: true, navCtrl: this.getNav() });

            return;
        }

        const fullOnClick = this.isSet(this.fullOnClick());
        if ((!fullOnClick && !this.showMoreDisplayed) || target.closest(CONTROLS)) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();
        if (fullOnClick) {
            this.openFullText();
        } else {
            this.element.classList.toggle('core-shortened');
            const isShortened = this.element.classList.contains('core-shortened');
            this.element.style.maxHeight = isShortened ? `${this.getMaxHeight()}px` : '';
            this.element.querySelector(':scope > .core-show-more')?.setAttribute('aria-expanded', String(!isShortened));
            this.skipHiddenLinks();
        }
    }

    /** Whoever goes through a shortened text with the keyboard gets to "Show more" after the last link in sight. */
    private skipHiddenLinks(): void {
        const isShortened = this.element.classList.contains('core-shortened');
        const end = this.element.getBoundingClientRect().top + this.getMaxHeight();
        for (const link of this.element.querySelectorAll('a[href]:not([tabindex]), [data-core-skipped]')) {
            const isHidden = isShortened && link.getBoundingClientRect().top >= end;
            link.toggleAttribute('data-core-skipped', isHidden);
            if (isHidden) {
                link.setAttribute('tabindex', '-1');
            } else {
                link.removeAttribute('tabindex');
            }
        }
    }

    private openFullText(): void {
        const title = this.fullTitle() || this.translate.instant('core.description');
        void this.modals.viewText(title, this.text()?.trim() ?? '', {
            component: this.component(),
            componentId: this.componentId(),
            filter: this.filter() === undefined ? undefined : this.isSet(this.filter()),
            wsNotFiltered: this.isSet(this.wsNotFiltered()),
            contextLevel: this.contextLevel(),
            instanceId: this.contextInstanceId(),
            courseId: this.courseId(),
        });
    }

    private createMagnifyingGlass(image: HTMLImageElement): HTMLElement {
        const button = document.createElement('a');
        button.className = 'core-image-viewer-icon';
        button.href = '#';
        button.setAttribute('role', 'button');
        button.setAttribute('aria-label', this.translate.instant('core.openfullimage'));
        button.innerHTML =
            '<svg viewBox="0 0 24 24" width="20" height="20" fill="none" stroke="currentColor" stroke-width="2" ' +
            'stroke-linecap="round" aria-hidden="true"><circle cx="10.5" cy="10.5" r="6.5"/><path d="m15.5 15.5 5 5"/></svg>';
        button.addEventListener('click', (event) => {
            event.preventDefault();
            event.stopPropagation();
            const address = image.getAttribute('data-original-src') ?? image.getAttribute('src') ?? '';
            this.dom.viewImage(address, image.alt, this.component(), this.componentId(), true);
        });

        return button;
    }

    /** The width of a text, also when all that it holds floats or stands in a line. */
    private getElementWidth(element: HTMLElement): number {
        const width = this.dom.getElementWidth(element);
        if (width || !element.parentElement) {
            return width;
        }

        const parentWidth = this.dom.getElementWidth(element.parentElement, true, false, false, true);
        const display = element.style.display;
        element.style.display = 'inline-block';
        const newWidth = this.dom.getElementWidth(element);
        element.style.display = display;

        return parentWidth > 0 && (!newWidth || newWidth > parentWidth) ? parentWidth : newWidth;
    }

    /** A text inside a loading area can be measured only when that has become visible. */
    private listenToLoading(): void {
        this.loadingChangedListener ??= this.events.on(
            CoreEventsProvider.CORE_LOADING_CHANGED,
            ({ loaded, uniqueId }: { loaded: boolean; uniqueId: string }) => {
                if (loaded && this.element.closest(`#${uniqueId}`)) {
                    this.calculateHeight();
                }
            },
        );
    }

    private fillWithPlainText(div: HTMLElement, html: string): void {
        const plain = this.textUtils.decodeHTMLEntities(replaceTags(html));
        if (this.isSet(this.singleLine())) {
            div.textContent = this.textUtils.replaceNewLines(plain, ' ');

            return;
        }
        plain
            .split(/\r\n|\r|\n/)
            .forEach((line, index) => div.append(...(index ? [div.ownerDocument.createElement('br')] : []), line));
    }

    private finishRender(): void {
        this.element.classList.remove('opacity-hide');
        // Without a letter it has no direction of its own: a grade stands where the words around it begin.
        this.element.classList.toggle('core-no-words', !/\p{L}/u.test(this.element.textContent));
        this.afterRender.emit();
    }

    private isSet(value: unknown): boolean {
        return this.utils.isTrueOrOne(value);
    }
}
