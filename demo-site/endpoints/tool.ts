/*
 * Plays the receiving end of a launch into an outside tool. The request's form fields are
 * flattened to strings and checked by findFault together with the tool's stored set. A fault is
 * shown with status 403; otherwise the welcome page lists the fields with status 200.
 */
import { escapeHtml } from '../filters.ts';
import type { Exchange } from '../exchange.ts';
import { findFault, type LaunchFields } from '../launches.ts';
import type { DemoSite } from '../site.ts';
import { layout } from './layout.ts';

/** A tool of somebody else: it lets in whom the school sends, and shows what it was told of them. */
export async function tool(site: DemoSite, exchange: Exchange): Promise<void> {
    const fields = Object.fromEntries(Object.entries(await exchange.form()).map(([name, value]) => [name, String(value)]));
    // Kept in the site's store under this name, so that later requests get the same set back.
    const used = site.state.store('tide-table', () => new Set<string>());
    const fault = findFault(exchange.siteUrl + exchange.path, fields, used);
    exchange.html(layout('Tide table', fault ? `<p class="error">${fault}</p>` : welcome(fields)), fault ? 403 : 200);
}

/**
 * Names as well as values come from the request, so both are escaped.
 */
const welcome = (fields: LaunchFields): string => `
    <p>Welcome, ${escapeHtml(fields['lis_person_name_full'] ?? 'stranger')}. High water is at 9:24.</p>
    <p>This is what the school told about you:</p>
    <dl>${Object.entries(fields)
        .map(([name, value]) => `<dt>${escapeHtml(name)}</dt><dd>${escapeHtml(value)}</dd>`)
        .join('')}</dl>`;
