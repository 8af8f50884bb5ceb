/** Posts a form and does not return before the server has answered. A server that cannot be reached gives the status 0. */
export function postBlocking(url: string, form: string): { status: number; body: string } {
    const request = new XMLHttpRequest();
    request.open('POST', url, false);
    request.setRequestHeader('Content-Type', 'application/x-www-form-urlencoded;charset=utf-8');
    try {
        request.send(form);
    } catch {
        return { status: 0, body: '' };
    }

    // Old web views say 1223 where the server said 204.
    return { status: request.status === 1223 ? 204 : request.status, body: request.responseText };
}
