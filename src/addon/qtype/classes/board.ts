import { computed, linkedSignal, Signal, signal, WritableSignal } from '@angular/core';

/** Something to put somewhere. */
export interface AddonQtypeItem {
    /** Items fit into places of their own group. */
    group: number;
    /** Its number within the group, which is what is answered. */
    choice: number;
    /** HTML. */
    label: string;
    /** How often it can be put somewhere. */
    count: number;
}

/** What was tapped last, and waits for its place. */
export interface AddonQtypeHeld {
    item: AddonQtypeItem;
    /** Where it stands now, if it was put somewhere. */
    from?: number;
}

/** A field of the site's form that holds a part of the answer. */
export interface AddonQtypeField {
    name: string;
    value: string;
}

/** What all questions have in common in which things are put somewhere: people tap a thing, and then its place. */
export abstract class AddonQtypeBoard {
    readonly held = signal<AddonQtypeHeld | undefined>(undefined);
    /** How often what is held was refused by a place. */
    readonly refusals = linkedSignal({ source: this.held, computation: () => 0 });

    abstract readonly items: readonly AddonQtypeItem[];
    /** The answer, as the site wants it. */
    abstract readonly fields: Signal<AddonQtypeField[]>;

    /** How often an item was put somewhere. */
    abstract countPut(item: AddonQtypeItem): number;
    protected abstract takeAway(held: AddonQtypeHeld): void;

    /** Whether some items fit only into some of the places. */
    hasGroups(): boolean {
        return new Set(this.items.map(({ group }) => group)).size > 1;
    }

    isLeft(item: AddonQtypeItem): boolean {
        return this.countPut(item) < item.count;
    }

    isHeld(item: AddonQtypeItem | undefined, from?: number): boolean {
        const held = this.held();

        return !!held && held.item === item && held.from === from;
    }

    /** Takes an item up, or lays it down if it is held already. */
    hold(item: AddonQtypeItem, from?: number): void {
        this.held.set(this.isHeld(item, from) ? undefined : { item, from });
    }

    /** Sends what is held back to where all items are at first. */
    putBack(): void {
        const held = this.held();
        this.held.set(undefined);
        if (held?.from !== undefined) {
            this.takeAway(held);
        }
    }
}

export interface AddonQtypePlace extends AddonQtypeField {
    group: number;
}

/** Places that take one item each. */
export class AddonQtypePlacesBoard extends AddonQtypeBoard {
    readonly fields = computed(() =>
        this.places.map(({ name }, index) => ({ name, value: String(this.put()[index]?.choice ?? 0) })),
    );

    private readonly put: WritableSignal<readonly (AddonQtypeItem | undefined)[]>;

    constructor(
        readonly items: readonly AddonQtypeItem[],
        readonly places: readonly AddonQtypePlace[],
    ) {
        super();
        const put: (AddonQtypeItem | undefined)[] = [];
        const isLeft = (item: AddonQtypeItem) => put.filter((one) => one === item).length < item.count;
        for (const { group, value } of places) {
            put.push(items.find((item) => item.group === group && String(item.choice) === value && isLeft(item)));
        }
        this.put = signal(put);
    }

    countPut(item: AddonQtypeItem): number {
        return this.put().filter((one) => one === item).length;
    }

    itemAt(place: number): AddonQtypeItem | undefined {
        return this.put()[place];
    }

    tapPlace(place: number): void {
        const held = this.held();
        const there = this.itemAt(place);
        if (held && held.from !== place && held.item.group === this.places[place].group) {
            this.put.update((put) =>
                put.map((one, index) => (index === place ? held.item : index === held.from ? undefined : one)),
            );
            this.held.set(undefined);
        } else if (there) {
            this.hold(there, place);
        } else if (held) {
            this.refusals.update((count) => count + 1);
        }
    }

    protected takeAway({ from }: AddonQtypeHeld): void {
        this.put.update((put) => put.map((one, index) => (index === from ? undefined : one)));
    }
}

/** A picture on which items are put anywhere. */
export class AddonQtypePointsBoard extends AddonQtypeBoard {
    readonly fields = computed(() => this.names.map((name, index) => ({ name, value: this.points()[index].join(';') })));

    /** For each item the points where it stands, as the site has them: what nobody moves stays as it is to the last digit. */
    private readonly points: WritableSignal<readonly (readonly string[])[]>;
    private readonly names: readonly string[];

    constructor(
        readonly items: readonly AddonQtypeItem[],
        fields: readonly AddonQtypeField[],
    ) {
        super();
        this.names = fields.map(({ name }) => name);
        this.points = signal(fields.map(({ value }) => value.split(';').filter((point) => POINT.test(point))));
    }

    /** All that stands on the picture, with its place in pixels of the picture. */
    readonly markers = computed(() =>
        this.items.flatMap((item, index) =>
            this.points()[index].map((point, from) => {
                const [x, y] = point.split(',').map(Number);

                return { item, from, x, y };
            }),
        ),
    );

    countPut(item: AddonQtypeItem): number {
        return this.points()[this.items.indexOf(item)].length;
    }

    /** Puts what is held at a point, in pixels of the picture. */
    tapPoint(x: number, y: number): void {
        const held = this.held();
        if (held) {
            this.held.set(undefined);
            this.change(held, `${Math.round(x)},${Math.round(y)}`);
        }
    }

    /** Moves what is held, and goes on holding it. From among the others it comes to the middle of the picture first. */
    moveHeld(right: number, down: number, { width, height }: { width: number; height: number }): void {
        const held = this.held();
        if (!held || (held.from === undefined && !this.isLeft(held.item))) {
            return;
        }
        const there = this.markers().find(({ item, from }) => item === held.item && from === held.from);
        const limit = (place: number, end: number) => Math.round(Math.min(Math.max(place, 0), end));
        const [x, y] = there
            ? [limit(there.x + right, width), limit(there.y + down, height)]
            : [limit(width / 2, width), limit(height / 2, height)];
        this.change(held, `${x},${y}`);
        this.held.set({ item: held.item, from: this.countPut(held.item) - 1 });
    }

    protected takeAway(held: AddonQtypeHeld): void {
        this.change(held);
    }

    private change({ item, from }: AddonQtypeHeld, ...added: string[]): void {
        const changed = this.items.indexOf(item);
        this.points.update((points) =>
            points.map((own, index) => (index === changed ? [...own.filter((_point, place) => place !== from), ...added] : own)),
        );
    }
}

const POINT = /^-?\d+(?:\.\d+)?,-?\d+(?:\.\d+)?$/;
