/** A value of a decoded form: nested names such as `options[0][name]` become records within records. */
export type FormValue = string | FormRecord;
export interface FormRecord {
    [name: string]: FormValue;
}

/**
 * Without a prototype, a field named `__proto__` or `constructor` is an ordinary key, and setField
 * finds only what the form itself put there.
 */
const emptyRecord = (): FormRecord => Object.create(null) as FormRecord;

/**
 * Fields are set in the order of the body, so a repeated plain name keeps its last value, while a
 * repeated `ids[]` adds entries.
 */
export function decodeForm(body: string): FormRecord {
    const form = emptyRecord();
    for (const [name, value] of new URLSearchParams(body)) {
        setField(form, name, value);
    }

    return form;
}

export function setField(form: FormRecord, name: string, value: string): void {
    const start = name.indexOf('[');
    // `options[0][name]` becomes the steps options, 0, name. A name without a bracket, or
    // beginning with one, stays whole.
    const path =
        start > 0 ? [name.slice(0, start), ...[...name.slice(start).matchAll(/\[([^\]]*)\]/g)].map((m) => m[1])] : [name];
    let target = form;
    path.forEach((step, depth) => {
        // Empty brackets take the number of keys so far: `ids[]` sent twice fills 0 and then 1.
        const key = step === '' ? String(Object.keys(target).length) : step;
        if (depth === path.length - 1) {
            target[key] = value;
            return;
        }
        const next = target[key];
        // A text already at this step gives way to a record, so `a=1&a[b]=2` keeps only the
        // record.
        target = typeof next === 'object' ? next : ((target[key] = emptyRecord()) as FormRecord);
    });
}

export interface UploadedPart {
    name: string;
    /**
     * Undefined for an ordinary field, which is how Exchange.form tells fields from files.
     */
    filename?: string;
    mimetype: string;
    content: Buffer;
}

/** Reads a multipart body, as browsers send uploads. */
export function decodeMultipart(body: Buffer, contentType: string): UploadedPart[] {
    const boundary = /boundary="?([^";]+)/i.exec(contentType)?.[1];
    if (!boundary) {
        return [];
    }
    const mark = Buffer.from(`--${boundary}`);
    const parts: UploadedPart[] = [];
    let start = body.indexOf(mark);
    while (start >= 0) {
        // The mark that ends one part also begins the next. The last mark has none after it, which
        // ends the loop.
        const end = body.indexOf(mark, start + mark.length);
        if (end < 0) {
            break;
        }
        // Each part lies between "boundary CR LF" and "CR LF boundary".
        const part = body.subarray(start + mark.length + 2, end - 2);
        const split = part.indexOf('\r\n\r\n');
        const head = part.subarray(0, split).toString('utf8');
        // The sign required before the key keeps `name` from matching inside `filename`.
        const field = (key: string) => new RegExp(`[;\\s]${key}="((?:[^"\\\\]|\\\\.)*)"`, 'i').exec(head)?.[1];
        parts.push({
            name: field('name') ?? '',
            filename: field('filename')?.replaceAll('%22', '"').replaceAll('%0D', '').replaceAll('%0A', ''),
            mimetype: /content-type:\s*([^\r\n;]+)/i.exec(head)?.[1] ?? 'text/plain',
            content: part.subarray(split + 4),
        });
        start = end;
    }

    return parts;
}
