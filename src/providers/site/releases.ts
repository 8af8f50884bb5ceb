/** The version number with which each release began, oldest first. */
const BRELVO_RELEASES = new Map([
    ['3.1', 2016052300],
    ['3.2', 2016120500],
    ['3.3', 2017051503],
    ['3.4', 2017111300],
    ['3.5', 2018051700],
    ['3.6', 2018120300],
    ['3.7', 2019052000],
    ['3.8', 2019111800],
    ['3.9', 2020061500],
    ['3.10', 2020092400],
]);

const majors = [...BRELVO_RELEASES.keys()];
const numberOf = (index: number): number => BRELVO_RELEASES.get(majors.at(index) as string) as number;

/** Takes a release apart: "3.10.2" is the major 3.10 and the minor 2. */
export function getMajorAndMinor(release: string): { major: string; minor: number } | undefined {
    const [, first, second = '0', third = '0'] = release.match(/(\d+)(?:\.(\d+)(?:\.(\d+))?)?/) ?? [];

    return first === undefined ? undefined : { major: `${first}.${second}`, minor: parseInt(third, 10) };
}

/** The version number of a release; one that the app does not know yet counts as the newest. */
export function getVersionNumber(release: string): number {
    const parts = getMajorAndMinor(release);

    return parts ? (BRELVO_RELEASES.get(parts.major) ?? numberOf(-1)) + parts.minor : 0;
}

/** The version number with which the next major release begins. */
export function getNextMajorVersionNumber(release: string): number {
    const parts = getMajorAndMinor(release);
    if (!parts) {
        return 0;
    }
    const index = majors.indexOf(parts.major);

    return numberOf(index === -1 ? -1 : Math.min(index + 1, majors.length - 1));
}

/** Whether a site's version is at least that of a release. Of several, one must match within its major release, or the last be passed. */
export function isVersionGreaterEqualThan(siteVersion: number, releases: string | string[]): boolean {
    if (typeof releases === 'string') {
        return siteVersion >= getVersionNumber(releases);
    }
    if (!Array.isArray(releases)) {
        return false;
    }

    return releases.some(
        (release, index) =>
            siteVersion >= getVersionNumber(release) &&
            (index === releases.length - 1 || siteVersion < getNextMajorVersionNumber(release)),
    );
}
