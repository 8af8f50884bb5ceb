import {
    ChangeDetectionStrategy,
    Component,
    ComponentRef,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    input,
    untracked,
    ViewContainerRef,
    ViewEncapsulation,
} from '@angular/core';

import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreFormatTextMedia } from '@directives/format-text-media';
import { CoreLinkOpener } from '@directives/link-opener';
import { CoreSitesProvider } from '@providers/sites';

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

/** Shows entries as a teacher designed them. */
@Component({
    selector: 'addon-mod-data-template',
    template: '<ng-container />',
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

    private readonly container = inject(ViewContainerRef);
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
    private readonly waiting = new Map<Element, ShownPlace[]>();

    constructor() {
        effect(() => {
            const [template, entries] = [this.template(), this.entries()];
            untracked(() => this.show(template, entries));
        });
        effect(() => {
            this.state();
            untracked(() => this.shown.flatMap(({ places }) => places).forEach(update));
        });
        inject(DestroyRef).onDestroy(() => this.observer?.disconnect());
    }

    protected openLink(event: MouseEvent): void {
        const link = (event.target as Element).closest('a[href], [data-open-window]');
        if (link) {
            void this.links.click(event, link, { capture: true, navCtrl: this.getNav() });
        }
    }

    private show(template: AddonModDataEntryTemplate<never>, entries: readonly object[]): void {
        const { shown } = this;
        // What was added to the end, or changed in its place, leaves all else as it is, and nobody loses their place.
        const isSameList =
            template === this.shownTemplate &&
            shown.length <= entries.length &&
            shown.every(({ entry }, index) => getId(entry) === getId(entries[index]));
        if (!isSameList && !this.startPage(template)) {
            return;
        }
        for (const [index, old] of this.shown.entries()) {
            if (!isSame(old.entry, entries[index])) {
                this.shown[index] = this.add([entries[index]], old.mark)[0];
                this.remove(old, this.shown[index + 1]?.mark ?? this.end!);
            }
        }
        this.shown.push(...this.add(entries.slice(this.shown.length), this.end!));
    }

    private startPage(template: AddonModDataEntryTemplate<never>): boolean {
        this.observer?.disconnect();
        this.observer = undefined;
        this.waiting.clear();
        this.container.clear();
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

    private remove({ mark, places, target }: ShownEntry, end: ChildNode): void {
        places.forEach(({ ref }) => ref?.destroy());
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
        place.ref = this.container.createComponent(place.part.component!);
        update(place);
        place.element.replaceWith(place.ref.location.nativeElement as Element);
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
