/*
 * Builds the HTML shell and the simple POST forms that the pages are made of. A handler passes
 * layout a title and a finished body: the title is escaped here, but the body goes in as it is, so
 * whoever builds it must escape plain text first. What form returns is such a body fragment.
 */
import { escapeHtml } from '../filters.ts';

const style = `
body { margin: 0; font: 1rem/1.6 system-ui, sans-serif; color: #222; background: #f6f5f2 }
header { background: #17324d; color: #fff; padding: 12px 20px } header a { color: #fff; text-decoration: none; font-weight: 600 }
main { max-width: 42rem; margin: 24px auto; padding: 20px 24px; background: #fff; border-radius: 12px }
h1 { font-size: 1.5rem; line-height: 1.25; margin: 0 0 12px } img, video { max-width: 100%; height: auto }
label { display: block; margin: 12px 0 } input { display: block; width: 100%; box-sizing: border-box; font: inherit; padding: 8px;
border: 1px solid #8a8a8a; border-radius: 6px } button { font: inherit; padding: 10px 18px; border: 0; border-radius: 6px;
background: #17324d; color: #fff } .error { color: #a11 }`;

/** A web page of the site: plain, but enough to see what "open in the browser" opens. */
export const layout = (title: string, body: string): string => `<!doctype html>
<html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title><style>${style}</style></head>
<body><header><a href="/">Tidewater School</a></header><main><h1>${escapeHtml(title)}</h1>${body}</main></body></html>`;

/**
 * Only label and value are escaped; name and type go into the markup unchanged, so they have to be
 * constants in the code.
 */
export interface Field {
    name: string;
    label: string;
    type?: string;
    value?: string;
}

/**
 * The form has no action, so the browser posts to the address that showed it, query string
 * included.
 */
export function form(fields: Field[], button: string, error = ''): string {
    const rows = fields.map(({ name, label, type = 'text', value = '' }) =>
        type === 'hidden'
            ? `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`
            : `<label>${escapeHtml(label)}<input name="${name}" type="${type}" value="${escapeHtml(value)}" required></label>`,
    );

    return (
        (error ? `<p class="error" role="alert">${escapeHtml(error)}</p>` : '') +
        `<form method="post">${rows.join('')}<button>${escapeHtml(button)}</button></form>`
    );
}
