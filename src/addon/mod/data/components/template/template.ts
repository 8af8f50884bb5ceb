import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    ComponentRef,
    createComponent,
    DestroyRef,
    effect,
    ElementRef,
    EnvironmentInjector,
    ErrorHandler,
    inject,
    Injector,
    input,
    untracked,
    ViewEncapsulation,
} from '@angular/core';

import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreFormatTextMedia } from '@directives/format-text-media';
import { CoreLinkOpener } from '@directives/link-opener';
import { CoreDrawnPages } from '@navigation/drawn-pages';
import { CoreSitesProvider } from '@providers/sites';
import { whenIdle } from '@singletons/idle';
import { leadTo } from '@singletons/lead-to';

import type { AddonModDataEntryTemplate, AddonModDataTemplatePlace } from '../../classes/entry-template';
import { AddonModDataProvider } from '../../providers/data';

interface ShownPlace extends AddonModDataTemplatePlace<object> {
    ref?: ComponentRef<unknown>;
}

/** An entry on the page: what stands between its mark and that of the next one. */
interface ShownEntry {
    entry: object;
    mark: Comment;
    places: ShownPlace[];
    /** What tells whether it is near the screen. */
    target?: Element;
}

/** How far from the screen entries are made complete, in pixels. */
const DISTANCE = '600px';

/** How far from it they are only texts. */
const FAR = '3000px';
const FAR_CLASS = 'addon-mod-data-far';

/** How many components are destroyed together. */
const SLICE = 50;

/** Components whose entries are no longer listed. */
const left: ComponentRef<unknown>[] = [];

/** Shows entries as a teacher designed them. */
@Component({
    selector: 'addon-mod-data-template',
    template: '',
    styleUrl: './template.scss',
    host: { '(click)': 'openLink($event)' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    encapsulation: ViewEncapsulation.None,
})
export class AddonModDataTemplateComponent {
    readonly template = input.required<AddonModDataEntryTemplate<never>>();
    readonly entries = input.required<readonly object[]>();
    /** Whether there are so many that what is more than text is made when it comes near. */
    readonly isList = input(false);
    /** Id of the course module. */
    readonly cmId = input.required<number>();
    /** Anything that the parts read; when it changes, they are asked again. */
    readonly state = input<unknown>();

    private readonly drawn = inject(CoreDrawnPages);
    private readonly errors = inject(ErrorHandler);
    private readonly injectors = { environmentInjector: inject(EnvironmentInjector), elementInjector: inject(Injector) };
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly getNav = injectOpeningNav();
    private readonly links = inject(CoreLinkOpener);
    private readonly media = inject(CoreFormatTextMedia);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();

    private shown: ShownEntry[] = [];
    private shownTemplate?: AddonModDataEntryTemplate<never>;
    /** Where the next entry belongs. */
    private end?: Element;
    private observer?: IntersectionObserver;
    private distance?: IntersectionObserver;
    private readonly waiting = new Map<Element, ShownPlace[]>();
    /** The whole entries, while only their texts are in the page. */
    private kept?: Element[];

    constructor() {
        effect(() => {
            const [template, entries] = [this.template(), this.entries()];
            if (!this.kept) {
                untracked(() => this.show(template, entries));
            }
        });
        effect(() => {
            this.state();
            untracked(() => this.shown.flatMap(({ places }) => places).forEach(update));
        });
        afterNextRender(() => {
            // Without a margin for what scrolls, entries would change before people's eyes.
            if (this.isList() && 'scrollMargin' in IntersectionObserver.prototype) {
                this.distance = new IntersectionObserver((changes) => this.move(changes.at(-1)!), {
                    rootMargin: FAR,
                    scrollMargin: FAR,
                } as IntersectionObserverInit);
                this.distance.observe(this.host);
            }
        });
        inject(DestroyRef).onDestroy(() => {
            this.distance?.disconnect();
            this.observer?.disconnect();
            this.leave(this.shown);
        });
    }

    protected openLink(event: MouseEvent): void {
        const link = (event.target as Element).closest('a, area, [data-open-window]');
        if (link) {
            void this.links.click(event, link, { capture: true, navCtrl: this.getNav() });
        }
    }

    /** Leads to the entry after the one that a part belongs to. */
    goToNext(part: Element): void {
        const place = this.shown.findIndex(({ places }) => places.some(({ ref }) => ref && getHost(ref) === part));
        leadTo(this.shown[place + 1]?.mark.nextElementSibling as HTMLElement | null);
    }

    private show(template: AddonModDataEntryTemplate<never>, entries: readonly object[]): void {
        const indexes = new Map(entries.map((entry, index) => [getId(entry), index]));
        // What was added, changed or removed leaves all else as it is, and nobody loses their place.
        const places = this.shown.map(({ entry }) => {
            const index = indexes.get(getId(entry)) ?? -1;

            return index >= 0 && isSame(entry, entries[index]) ? index : -1;
        });
        const isInOrder = places.filter((place) => place >= 0).every((place, index, kept) => !index || place > kept[index - 1]);
        if (!(template === this.shownTemplate && isInOrder) && !this.startPage(template)) {
            return;
        }
        const kept = new Map<number, ShownEntry>();
        for (const [index, old] of this.shown.entries()) {
            if (places[index] < 0) {
                this.remove(old, this.shown[index + 1]?.mark ?? this.end!);
            } else {
                kept.set(places[index], old);
            }
        }
        this.shown = [];
        let added: object[] = [];
        const addBefore = (place: ChildNode) => {
            this.shown.push(...this.add(added, place));
            added = [];
        };
        for (const [index, entry] of entries.entries()) {
            const old = kept.get(index);
            if (old) {
                addBefore(old.mark);
                this.shown.push(old);
            } else {
                added.push(entry);
            }
        }
        addBefore(this.end!);
    }

    private startPage(template: AddonModDataEntryTemplate<never>): boolean {
        this.observer?.disconnect();
        this.observer = undefined;
        this.waiting.clear();
        this.leave(this.shown);
        this.shown = [];
        this.shownTemplate = template;
        // Not the directive, only its look.
        const box = document.createElement('core-format-text');
        const page = template.createPage();
        if (page) {
            box.append(page.page);
            this.end = page.end;
            const treat = this.prepare(box);
            this.host.replaceChildren(box);
            treat();
        } else {
            this.host.replaceChildren();
        }

        return !!page;
    }

    private add(entries: readonly object[], before: ChildNode): ShownEntry[] {
        if (!entries.length) {
            return [];
        }
        const { copies, places } = this.shownTemplate!.createEntries(entries as never[]);
        const byEntry = Map.groupBy(places as ShownPlace[], ({ entry }) => entry);
        const box = copies[0].ownerDocument.createElement('div');
        const added = entries.map((entry, index): ShownEntry => {
            const mark = box.ownerDocument.createComment('');
            if ((entry as { deleted?: boolean }).deleted) {
                [...copies[index].children].forEach((element) => element.classList.add('addon-mod-data-deleted'));
            }
            box.append(mark, copies[index]);

            return { entry, mark, places: byEntry.get(entry) ?? [] };
        });
        // What an entry does not have needs no row. A style that says so would be looked up anew with each change of a long page.
        box.querySelectorAll<HTMLElement>('.addon-mod-data-default td:empty').forEach(
            (cell) => (cell.parentElement!.hidden = true),
        );
        const treat = this.prepare(box);
        // Into the page first: parts of the toolkit lose their look when they move to another document.
        before.before(...box.childNodes);
        treat();
        for (const entry of added.filter(({ places: own }) => own.length)) {
            if (this.isList()) {
                // As much as there is of it: a single cell may be scrolled out of sight.
                const next = entry.mark.nextElementSibling;
                entry.target = next?.contains(entry.places[0].element) ? next : entry.places[0].element;
                this.waiting.set(entry.target, entry.places);
                this.getObserver().observe(entry.target);
            } else {
                entry.places.forEach((place) => this.connect(place));
            }
        }

        return added;
    }

    private remove(entry: ShownEntry, end: ChildNode): void {
        const { mark, target } = entry;
        this.leave([entry]);
        if (target) {
            this.waiting.delete(target);
            this.observer?.unobserve(target);
        }
        while (mark.nextSibling && mark.nextSibling !== end) {
            mark.nextSibling.remove();
        }
        mark.remove();
    }

    private prepare(box: HTMLElement): () => void {
        const owner = {
            site: this.site,
            component: AddonModDataProvider.COMPONENT,
            componentId: this.cmId(),
            navCtrl: this.getNav(),
        };

        return this.media.prepare(box, owner, true);
    }

    /** Replaces a text by its component. */
    private connect(place: ShownPlace): void {
        place.ref = createComponent(place.part.component!, this.injectors);
        this.drawn.add(place.ref);
        update(place);
        place.element.replaceWith(place.ref.location.nativeElement as Element);
    }

    /**
     * Thousands of whole entries would make each change of the page slow. Those that are far away give way to their texts, which take
     * up as much room, and which screen readers and those who search the page still find.
     */
    private move({ isIntersecting, boundingClientRect: { height } }: IntersectionObserverEntry): void {
        if (isIntersecting && this.kept) {
            this.host.replaceChildren(...this.kept);
            this.host.style.height = '';
            this.host.classList.remove(FAR_CLASS);
            this.kept = undefined;
            for (const { ref, element } of getConnected(this.shown)) {
                this.drawn.add(ref);
                element.replaceWith(getHost(ref));
            }
            this.show(this.template(), this.entries());
        } else if (!isIntersecting && !this.kept && height && !this.isInUse()) {
            // Without a height all of the page is hidden, and comes back as it was.
            const texts = readTexts(this.shown, this.end!).map((words) => {
                const text = document.createElement('p');
                text.textContent = words;

                return text;
            });
            const parts = [...this.host.querySelectorAll<HTMLElement>('.addon-mod-data-default')];
            const heights = parts.map((part) => getComputedStyle(part).blockSize);
            // Browsers forget how high something was that leaves the page, and all below would jump when it is back.
            parts.forEach((part, index) => (part.style.containIntrinsicBlockSize = `auto ${heights[index]}`));
            this.kept = [...this.host.children];
            this.host.style.height = `${height}px`;
            this.host.classList.add(FAR_CLASS);
            this.host.replaceChildren(...texts);
            for (const { ref, element } of getConnected(this.shown)) {
                // Who is no longer drawn is taken out of the page too, and nothing else would know their place.
                getHost(ref).replaceWith(element);
                this.drawn.remove(ref);
            }
        }
    }

    /** Whether somebody writes here, listens, or has a page open that would begin anew. */
    private isInUse(): boolean {
        const media = [...this.host.querySelectorAll<HTMLMediaElement>('audio, video')];

        return (
            this.host.contains(document.activeElement) ||
            !!this.host.querySelector('iframe') ||
            media.some(({ paused }) => !paused)
        );
    }

    /** With thousands of entries it takes its time to destroy their components, and nobody is to wait for it. */
    private leave(entries: ShownEntry[]): void {
        const refs = getConnected(entries).map(({ ref }) => ref);
        if (!this.kept) {
            refs.forEach((ref) => this.drawn.remove(ref));
        }
        const isUnderWay = left.length > 0;
        left.push(...refs);
        if (!isUnderWay) {
            void destroyLeft(this.errors);
        }
    }

    private getObserver(): IntersectionObserver {
        return (this.observer ??= new IntersectionObserver(
            (changes) => {
                for (const { target } of changes.filter(({ isIntersecting }) => isIntersecting)) {
                    this.observer?.unobserve(target);
                    this.waiting.get(target)?.forEach((place) => this.connect(place));
                    this.waiting.delete(target);
                }
            },
            { rootMargin: DISTANCE, scrollMargin: DISTANCE } as IntersectionObserverInit,
        ));
    }
}

const getConnected = (entries: ShownEntry[]) =>
    entries.flatMap(({ places }) => places.flatMap(({ ref, element }) => (ref ? { ref, element } : [])));

const getHost = (ref: ComponentRef<unknown>) => ref.location.nativeElement as Element;

async function destroyLeft(errors: ErrorHandler): Promise<void> {
    while (left.length) {
        await whenIdle(1000);
        for (const ref of left.splice(0, SLICE)) {
            try {
                ref.destroy();
            } catch (error) {
                // The others are to go all the same.
                errors.handleError(error);
            }
        }
    }
}

/** The words of each entry. */
function readTexts(entries: ShownEntry[], end: Element): string[] {
    const texts = new Map<Node, string[]>(entries.map(({ mark }) => [mark, []]));
    // No range: documents keep those up to date for long, which makes all that moves slow.
    const walker = document.createTreeWalker(end.parentNode!, NodeFilter.SHOW_ALL);
    let words: string[] = [];
    for (let node = walker.nextNode(); node && node !== end; node = walker.nextNode()) {
        words = texts.get(node) ?? words;
        if (node.nodeType === Node.TEXT_NODE) {
            words.push(node.nodeValue!.trim());
        }
    }

    return [...texts.values()].map((own) => own.filter(Boolean).join(' '));
}

const getId = (entry: object): unknown => (entry as { id?: unknown }).id;

/** Entries are read anew again and again. */
function isSame(a: object, b: object): boolean {
    const describe = (entry: object) =>
        JSON.stringify(entry, (name, value: unknown) =>
            name === 'files'
                ? (value as { fileurl?: string; fullPath?: string }[]).map((file) => file.fileurl ?? file.fullPath)
                : value,
        );

    return a === b || describe(a) === describe(b);
}

/** Hands on what has changed, such as what is wrong with a field. Nobody loses what they are typing. */
function update({ ref, part, entry }: ShownPlace): void {
    if (ref) {
        Object.entries(part.inputs?.(entry as never) ?? {}).forEach(([name, value]) => ref.setInput(name, value));
    }
}
