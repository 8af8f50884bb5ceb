type Report = (message: string) => void;

/** The values that serialised settings hold. */
export type CoreUnserializedValue =
    undefined | null | boolean | number | string | CoreUnserializedValue[] | { [key: string]: CoreUnserializedValue };

/** Reads one value after the other from a text in PHP's serialisation format. */
class SerializedReader {
    private position = 0;

    constructor(
        private readonly text: string,
        private readonly report: Report,
    ) {}

    readValue(): CoreUnserializedValue {
        const type = this.text.charAt(this.position).toLowerCase();
        this.position += 2;

        switch (type) {
            case 'n':
                return null;
            case 'b':
                return parseInt(this.readUntil(';'), 10) !== 0;
            case 'i':
                return parseInt(this.readUntil(';'), 10);
            case 'd':
                return parseFloat(this.readUntil(';'));
            case 's':
                return this.readText();
            case 'a':
                return this.readArray();
            default:
                this.report(`SyntaxErrorUnknown / Unhandled data type(s): ${type}`);

                return undefined;
        }
    }

    private readUntil(delimiter: string): string {
        let end = this.text.indexOf(delimiter, this.position);
        if (end === -1) {
            this.report('ErrorInvalid');
            end = this.text.length;
        }

        const found = this.text.slice(this.position, end);
        this.position = end + 1;

        return found;
    }

    /** Lengths count the bytes of UTF-8, while a text here counts UTF-16 units. */
    private readText(): string {
        const length = parseInt(this.readUntil(':'), 10);
        const start = ++this.position;

        let end = start;
        for (let bytes = 0; bytes < length;) {
            const code = this.text.codePointAt(end);
            if (code === undefined) {
                this.report('SyntaxErrorString length mismatch');
                break;
            }
            bytes += code > 0xffff ? 4 : code > 0x7ff ? 3 : code > 0x7f ? 2 : 1;
            end += code > 0xffff ? 2 : 1;
        }
        this.position = end + 2;

        return this.text.slice(start, end);
    }

    private readArray(): CoreUnserializedValue {
        const count = parseInt(this.readUntil(':'), 10);
        this.position++;

        const pairs: [CoreUnserializedValue, CoreUnserializedValue][] = [];
        // A count may promise more than the text holds.
        while (pairs.length < count && this.position < this.text.length) {
            pairs.push([this.readValue(), this.readValue()]);
        }
        this.position++;

        const isList = pairs.every(([key], index) => key === index);

        return isList ? pairs.map(([, value]) => value) : Object.fromEntries(pairs.map(([key, value]) => [String(key), value]));
    }
}

/** Reads the first value of the text, as far as it can be read. Never fails; the callback hears of each problem. */
export function unserialize(data: unknown, report: Report = () => undefined): CoreUnserializedValue {
    return new SerializedReader(String(data), report).readValue();
}
