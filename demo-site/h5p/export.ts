import type { SiteFile, SiteState } from '../state.ts';

const exportOf = (site: SiteState, file: SiteFile) => site.file(`${file.area.split('/')[0]}/core_h5p/export/${file.filename}`);

/** The copy of a package that the site has made for apps, if it still is that of the package. */
export function findExport(site: SiteState, file: SiteFile): SiteFile | undefined {
    const known = exportOf(site, file);

    return known?.timemodified === file.timemodified ? known : undefined;
}

/** The same; it is made when there is none. */
export function exportPackage(site: SiteState, file: SiteFile): SiteFile {
    const known = findExport(site, file);
    if (known) {
        return known;
    }
    const old = exportOf(site, file);
    if (old) {
        site.removeFile(old);
    }

    return site.addFile({ ...file, area: `${file.area.split('/')[0]}/core_h5p/export`, filepath: '/' });
}
