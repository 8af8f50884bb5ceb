/** What lies between an end and its beginning keeps other ends from reaching through. */
const WALL =
    /^(?:annotation-xml|applet|caption|desc|foreignobject|m[inos]|marquee|mtext|object|select|table|td|template|th|title)$/;

/** Their ends go through such walls, except for these. */
const OF_TABLE = /^(?:caption|table|tbody|td|template|tfoot|th|thead|tr|select)$/;
const WALL_OF_TABLE = /^(?:select|table|template)$/;

/** Ends of marks, and of elements that mean nothing to browsers, do not close these. */
const BLOCK =
    /^(?:address|article|aside|blockquote|button|center|dd|details|dir|div|dl|dt|fieldset|figcaption|figure|footer|form|h[1-6r]|header|hgroup|iframe|li|listing|main|menu|nav|noembed|noframes|noscript|ol|p|plaintext|pre|script|search|section|style|summary|tbody|textarea|tfoot|thead|tr|ul|xmp)$/;

const MARK = /^(?:a|b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u)$/;

/** They never hold anything, or are open already, except that drawings know only some of them. */
const EMPTY =
    /^(?:area|base|basefont|bgsound|body|br|col|embed|frame|frameset|head|hr|html|image|img|input|keygen|link|meta|param|source|track|wbr)$/;
const EMPTY_IN_DRAWINGS = /^(?:body|br|embed|head|hr|img|meta)$/;

/** What ends an open paragraph. */
const ENDS_PARAGRAPH =
    /^(?:address|article|aside|blockquote|center|dd|details|dir|div|dl|dt|fieldset|figcaption|figure|footer|form|h[1-6r]|header|hgroup|li|listing|main|menu|nav|ol|p|pre|search|section|summary|ul|xmp)$/;

/** Where the next part of a table goes. */
const PARTS_OF_TABLE: [parts: RegExp, places: RegExp][] = [
    [/^t[dh]$/, /^(?:tr|tbody|thead|tfoot|table|template)$/],
    [/^tr$/, /^(?:tbody|thead|tfoot|table|template)$/],
    [/^(?:caption|colgroup|tbody|tfoot|thead)$/, /^(?:table|template)$/],
];

/** What else keeps an end from reaching through. */
const WALLS_OF_END: Record<string, RegExp | undefined> = { li: /^[ou]l$/, p: /^button$/ };

/** Out of more blocks than this, browsers take no mark that ends: it stays open. */
const MAX_BLOCKS = 6;

/** What there is to know of the elements of one name. */
interface Kind {
    name: string;
    isWall: boolean;
    isBlock: boolean;
    isWallOfTable: boolean;
    isDrawing: boolean;
    isEmpty: boolean;
    endsParagraph: boolean;
    /** Where it goes, if it is a part of a table. */
    places?: RegExp;
}

function describe(name: string): Kind {
    const isWall = WALL.test(name);

    return {
        name,
        isWall,
        isBlock: isWall || BLOCK.test(name),
        isWallOfTable: WALL_OF_TABLE.test(name),
        isDrawing: name === 'svg' || name === 'math',
        isEmpty: EMPTY.test(name),
        endsParagraph: ENDS_PARAGRAPH.test(name),
        places: PARTS_OF_TABLE.find(([parts]) => parts.test(name))?.[1],
    };
}

interface OpenPlace {
    blocks: number;
    walls: number;
}

/**
 * The elements that are open while a text is read. Where browsers have rules for what is not written well, there are never fewer of them
 * than in a browser.
 */
export class OpenElements {
    private readonly open: Kind[] = [];
    private readonly kinds = new Map<string, Kind>();
    private walls = 0;
    private blocks = 0;
    private drawings = 0;

    get length(): number {
        return this.open.length;
    }

    begin(name: string): void {
        const kind = this.getKind(name);
        if (this.drawings ? EMPTY_IN_DRAWINGS.test(name) : kind.isEmpty) {
            return;
        }
        const { endsParagraph, places } = kind;
        if (this.drawings) {
            // Nothing ends by itself there.
        } else if (places) {
            const place = this.open.findLastIndex((other) => other.name === 'select' || places.test(other.name));
            if (place < 0 || this.open[place].name === 'select') {
                return;
            }
            this.cut(place + 1);
        } else if (endsParagraph) {
            this.endEntry(name);
            this.endParagraph();
        } else if (name === 'option' && this.open.at(-1) === kind) {
            this.cut(this.length - 1);
        }
        this.open.push(kind);
        this.count(kind, 1);
    }

    end(name: string): void {
        const kind = this.kinds.get(name);
        const last = kind ? this.open.lastIndexOf(kind) : -1;
        if (!kind || last < 0) {
            return;
        }
        const isOfTable = OF_TABLE.test(name);
        const wall = WALLS_OF_END[name];
        let blocks = 0;
        for (let index = last + 1; index < this.length; index++) {
            const other = this.open[index];
            if ((isOfTable ? other.isWallOfTable : other.isWall) || wall?.test(other.name)) {
                return;
            }
            blocks += Number(other.isBlock);
        }
        if (name !== 'form' && (kind.isBlock || !blocks)) {
            this.cut(last);
        } else if (name === 'form' || (MARK.test(name) && blocks <= MAX_BLOCKS)) {
            this.open.splice(last, 1);
            this.count(kind, -1);
        }
    }

    /** Where a mark begins, for `reaches`. */
    getPlace(): OpenPlace {
        return { blocks: this.blocks, walls: this.walls };
    }

    /** Whether the end of a mark that began in that place would count here. */
    reaches({ blocks, walls }: OpenPlace): boolean {
        return this.walls <= walls && this.blocks <= blocks + MAX_BLOCKS;
    }

    /** Ends the entry of a list that is open where the next one begins. */
    private endEntry(name: string): void {
        const entries = name === 'li' ? /^li$/ : name === 'dd' || name === 'dt' ? /^d[dt]$/ : undefined;
        if (entries) {
            const last = this.open.findLastIndex(
                (other) => entries.test(other.name) || (other.isBlock && !/^(?:address|div|p)$/.test(other.name)),
            );
            if (last >= 0 && entries.test(this.open[last].name)) {
                this.cut(last);
            }
        }
    }

    private endParagraph(): void {
        const last = this.open.findLastIndex(({ isWall, name }) => isWall || name === 'p' || name === 'button');
        if (this.open[last]?.name === 'p') {
            this.cut(last);
        }
    }

    private cut(length: number): void {
        while (this.length > length) {
            this.count(this.open.pop()!, -1);
        }
    }

    private count({ isBlock, isDrawing, isWall }: Kind, by: number): void {
        this.walls += isWall ? by : 0;
        this.blocks += isBlock ? by : 0;
        this.drawings += isDrawing ? by : 0;
    }

    private getKind(name: string): Kind {
        let kind = this.kinds.get(name);
        if (!kind) {
            kind = describe(name);
            this.kinds.set(name, kind);
        }

        return kind;
    }
}
