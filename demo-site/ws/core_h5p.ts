import { fn, int, optional, text } from '../functions.ts';
import { exportPackage } from '../h5p/export.ts';
import { warn } from '../warnings.ts';

/** Where learners put files. Only those who may bring programs to a site have it prepare their packages. */
const OF_LEARNERS = /^[^/]+\/(?:assignsubmission_|mod_(?:data|forum|glossary|wiki|workshop)\/(?!intro)|user\/)/;

/** The copy of a package that apps get. The site has looked at it, and packed it anew. */
export const core_h5p_get_trusted_h5p_file = fn(
    { url: text, frame: optional(int, 0), export: optional(int, 0), embed: optional(int, 0), copyright: optional(int, 0) },
    (call, { url }) => {
        const path = url.startsWith(`${call.url}/pluginfile.php/`) ? url.slice(`${call.url}/pluginfile.php/`.length) : '';
        const file = call.site.file(decodeURIComponent(path));
        if (!file || file.mimetype !== 'application/zip.h5p' || OF_LEARNERS.test(file.area)) {
            return { files: [], warnings: [warn('h5ppackagenotfound', 'The H5P package was not found.', url)] };
        }

        return { files: [call.file(exportPackage(call.site, file))], warnings: [] };
    },
);
