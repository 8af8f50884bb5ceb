type Usual = typeof import('../components/usual');

let usual: Promise<Usual> | undefined;

/**
 * What shows most types of questions. Browsers take their time for each `import`, also of what they have: the screen would be drawn
 * without questions meanwhile.
 */
export function loadUsualComponents(): Promise<Usual> {
    usual ??= import('../components/usual').catch((error) => {
        // It may work the next time.
        usual = undefined;
        throw error;
    });

    return usual;
}
