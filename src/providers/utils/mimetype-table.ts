/** What is known of an extension. */
export interface MimetypeExtension {
    /** The mimetype. */
    type: string;
    /** The name of its icon. */
    icon?: string;
    groups?: string[];
    /** The word for this kind of file, under which its description is found. */
    string?: string;
}

/**
 * The types that the app knows, one a line: mimetype, icon, groups, kind, extensions. The main extension of a mimetype comes
 * first. It is compiled in, since the names of stored files depend on it from the first moment on.
 */
const lines = `
application/pdf|pdf|document||pdf
`;

export const extToMime: Record<string, MimetypeExtension> = {};
export const mimeToExt: Record<string, string[]> = {};

for (const line of lines.trim().split('\n')) {
    const [type, icon, groups, word, extensions] = line.split('|');
    mimeToExt[type] = extensions.split(' ');
    for (const extension of mimeToExt[type]) {
        extToMime[extension] ??= {
            type,
            ...(icon && { icon }),
            ...(groups && { groups: groups.split(' ') }),
            ...(word && { string: word }),
        };
    }
}
