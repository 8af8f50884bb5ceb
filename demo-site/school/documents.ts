/*
 * Writes a one-page PDF by hand as a string, noting where each object starts so that the
 * cross-reference table can point to it.
 */
import type { Attachment } from './build.ts';

/** A small PDF of one page. */
export function pdf(name: string, title: string, lines: string[]): Attachment {
    // Brackets delimit a PDF string and the backslash escapes, so all three need a backslash
    // before them.
    const escape = (text: string) => text.replace(/[\\()]/g, '\\$&');
    const text =
        `BT /F1 22 Tf 60 770 Td (${escape(title)}) Tj /F1 12 Tf 0 -34 Td 18 TL ` +
        `${lines.map((line) => `(${escape(line)}) Tj T*`).join(' ')} ET`;
    const objects = [
        '<</Type/Catalog/Pages 2 0 R>>',
        '<</Type/Pages/Kids[3 0 R]/Count 1>>',
        '<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
        `<</Length ${text.length}>>stream\n${text}\nendstream`,
        '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    ];
    let file = '%PDF-1.4\n';
    const places = objects.map((object, index) => {
        // The table needs byte offsets. String lengths serve, as does the stream's Length, because
        // latin1 writes one byte per character.
        const place = file.length;
        file += `${index + 1} 0 obj\n${object}\nendobj\n`;

        return `${String(place).padStart(10, '0')} 00000 n \n`;
    });
    const table = file.length;
    file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}`;
    file += `trailer\n<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${table}\n%%EOF\n`;

    return { name, mimetype: 'application/pdf', content: Buffer.from(file, 'latin1') };
}
