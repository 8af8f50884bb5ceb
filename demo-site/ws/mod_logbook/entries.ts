import type { SiteState } from '../../state.ts';

/** What people wrote into a logbook, by its id. */
export function entriesOf(site: SiteState, logbook: number): string[] {
    const logbooks = site.store('mod_logbook', () => new Map<number, string[]>());
    const entries = logbooks.get(logbook) ?? ['06:00 Wind from the west.'];
    logbooks.set(logbook, entries);

    return entries;
}
