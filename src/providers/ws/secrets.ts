/** A text as it may be logged: without the keys that open a site's files and functions to whoever holds them. */
export function withoutSecrets(text: string): string {
    return text
        .replace(/([?&](?:token|wstoken|privatetoken)=)[^&#\s"]*/gi, '$1***')
        .replace(/(\/tokenpluginfile\.php\/)[^/?#\s"]+/gi, '$1***');
}

/** The same for a failure, which may carry the address that failed. */
export function describeError(error: unknown): string {
    if (error instanceof Error) {
        const { code, http_status: status } = error as { code?: unknown; http_status?: unknown };

        return withoutSecrets(
            [error.name, code, status, error.message].filter((part) => part !== undefined && part !== '').join(' '),
        );
    }

    return withoutSecrets(typeof error === 'string' ? error : (JSON.stringify(error) ?? String(error)));
}
