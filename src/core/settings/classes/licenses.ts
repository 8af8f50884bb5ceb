/** A package as the published list has it. */
export interface CoreSettingsLicense {
    name: string;
    version: string;
    licenses?: string;
    repository?: string;
    publisher?: string;
    email?: string;
    url?: string;
    /** Where in the repository the text of the license is. */
    licenseFile?: string;
    /** The address of that text. */
    licenseUrl?: string;
}

/** Where repositories show a file of theirs at an address made of its version and path. */
const CODE_HOST = 'github.com';

/** Each version has a list of its own, and all those under development share one. */
export function getLicensesUrl(versionName: string, baseUrl: string): string {
    const segment = versionName.includes('-') ? 'integration' : `v${versionName}`;

    return `${baseUrl}${segment}/licenses.json`;
}

/** Reads a list whose keys are names of packages with their versions, such as "@scope/name@1.2.3". */
export function readLicenses(list: string): CoreSettingsLicense[] {
    const records = JSON.parse(list) as Record<string, Omit<CoreSettingsLicense, 'name' | 'version'>>;

    return Object.entries(records).map(([key, record]) => {
        const at = key.lastIndexOf('@');
        const version = key.slice(at + 1);
        const repository = record.repository?.replace('git://', 'https://');
        const isShown = !!repository && repository.indexOf(CODE_HOST) > 0 && !!record.licenseFile;

        return {
            ...record,
            name: key.slice(0, at),
            version,
            repository,
            licenseUrl: isShown ? `${repository}/blob/${version}/${record.licenseFile}` : undefined,
        };
    });
}
