/** Small helpers to write the school's texts. */

/** A text in two languages, of which the site shows the reader's. */
export const both = (english: string, german: string): string =>
    `<span lang="en" class="multilang">${english}</span><span lang="de" class="multilang">${german}</span>`;

export const p = (...texts: string[]): string => texts.map((text) => `<p>${text}</p>`).join('\n');

export const h = (text: string): string => `<h4>${text}</h4>`;

export const items = (...texts: string[]): string => `<ul>${texts.map((text) => `<li>${text}</li>`).join('')}</ul>`;

export const steps = (...texts: string[]): string => `<ol>${texts.map((text) => `<li>${text}</li>`).join('')}</ol>`;

export const picture = (name: string, description: string): string =>
    `<p><img src="@@PLUGINFILE@@/${name}" alt="${description}" class="img-fluid"></p>`;

export const table = (head: string[], ...rows: string[][]): string =>
    `<table><thead><tr>${head.map((cell) => `<th>${cell}</th>`).join('')}</tr></thead>` +
    `<tbody>${rows.map((row) => `<tr>${row.map((cell) => `<td>${cell}</td>`).join('')}</tr>`).join('')}</tbody></table>`;

/** A link to another activity of the school, by its name. */
export const to = (name: string, text = name): string => `<a href="@@TO:${name}@@">${text}</a>`;
