import { CoreEdition } from './types';

const site = 'https://learn.quenlark.example';

/** The edition Quenlark: tied to its own site. */
export const edition: CoreEdition = {
    siteurl: site,
    demo_sites: {
        student: { url: site, username: 'student', password: 'quenlark-demo' },
        teacher: { url: site, username: 'teacher', password: 'quenlark-demo' },
    },
};
