/*
 * Accepts learning statements as JSON for one component and passes them on to the H5P attempts.
 */
import { SiteError } from '../errors.ts';
import { fn, text } from '../functions.ts';
import { takeStatements, type Statement } from '../h5p/attempts.ts';

export const core_xapi_statement_post = fn({ component: text, requestjson: text }, (call, { component, requestjson }) => {
    if (component !== 'mod_h5pactivity') {
        throw new SiteError('xapirequesterror', `Component ${component} not available`);
    }
    let request: Statement | Statement[];
    try {
        // The cast checks nothing at run time; only malformed JSON is caught here. A single
        // statement is wrapped below, so takeStatements gets an array.
        request = JSON.parse(requestjson) as Statement | Statement[];
    } catch {
        throw new SiteError('xapirequesterror', 'Invalid json in request');
    }

    return takeStatements(call, Array.isArray(request) ? request : [request]);
});
