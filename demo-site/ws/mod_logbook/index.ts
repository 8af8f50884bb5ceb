import { fn, int, text } from '../../functions.ts';
import { entriesOf } from './entries.ts';

// The activity of a plug-in: apps know it only by what that sends.

export const mod_logbook_get_entries = fn({ logbookid: int }, (call, { logbookid }) => {
    call.instance('logbook', logbookid);

    return { entries: entriesOf(call.site, logbookid).map((entry) => ({ entry })) };
});

export const mod_logbook_add_entry = fn({ logbookid: int, entry: text }, (call, { logbookid, entry }) => {
    const module = call.instance('logbook', logbookid);
    entriesOf(call.site, logbookid).push(entry);
    call.noteUpdate(module, 'entries');

    return { status: true };
});
