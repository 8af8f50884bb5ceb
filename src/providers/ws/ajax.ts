import { HttpErrorResponse, HttpResponse } from '@angular/common/http';

import { CoreWSErrorMaker } from './answers';
import { CoreWSError, CoreWSErrorFields } from './error';
import { CoreWSAjaxPreSets, CoreWSHttpRequestOptions } from './records';

interface AjaxTools {
    isOnline: () => boolean;
    send: (url: string, options: CoreWSHttpRequestOptions) => Promise<HttpResponse<unknown>>;
    makeError: CoreWSErrorMaker;
}

/** The answer to one call, or to all of them when the site refused the request itself. */
interface AjaxAnswer extends CoreWSErrorFields {
    error?: unknown;
    exception?: string;
    data?: unknown;
}

/** What a failure says about the function: whether the site has it. */
function fail(error: CoreWSError, available: number): never {
    error.available = available;
    throw error;
}

function failWith(answer: CoreWSErrorFields): never {
    const available = !answer.errorcode ? 0 : answer.errorcode === 'invalidrecord' ? -1 : 1;

    return fail(new CoreWSError(answer), available);
}

/** Calls a function at the endpoint that the site's own pages use, which needs no token. */
export async function callAjax<T>(method: string, args: object, preSets: CoreWSAjaxPreSets, tools: AjaxTools): Promise<T> {
    if (!preSets?.siteUrl) {
        return fail(tools.makeError('core.unexpectederror'), 0);
    }
    if (!tools.isOnline()) {
        return fail(tools.makeError('core.networkerrormsg'), 0);
    }

    const { siteUrl, noLogin = false, useGet = false, responseExpected = true } = preSets;
    const url = `${siteUrl}/lib/ajax/${noLogin ? 'service-nologin.php' : 'service.php'}?info=${method}`;
    const calls = JSON.stringify([{ index: 0, methodname: method, args }]);
    let body: unknown;
    try {
        const response =
            noLogin && useGet
                ? await tools.send(`${url}&args=${encodeURIComponent(calls)}`, { method: 'get' })
                : await tools.send(url, { method: 'post', data: calls });
        body = response.body;
    } catch (error) {
        const isMissing = (error as Partial<HttpErrorResponse> | undefined)?.status === 404;

        return fail(tools.makeError('core.serverconnection'), isMissing ? -1 : 0);
    }

    if (!body && !responseExpected) {
        return undefined as T;
    }
    if (!body || typeof body !== 'object') {
        return fail(tools.makeError('core.serverconnection'), 0);
    }
    if ((body as AjaxAnswer).error) {
        return failWith(body as AjaxAnswer);
    }
    const answer = (body as AjaxAnswer[])[0];
    if (!answer) {
        return fail(tools.makeError('core.serverconnection'), 0);
    }
    if (answer.error) {
        return failWith((answer.exception ?? {}) as CoreWSErrorFields);
    }

    return answer.data as T;
}
