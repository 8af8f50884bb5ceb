import { demoAccounts, demoPassword } from '../../demo-site/accounts';
import { CoreEdition } from './types';

declare const QL_DEMO_SITE: string;

/** Tests that run side by side have a demo site each, and name theirs here before the app starts. */
function readOwnSite(): string | null {
    try {
        return localStorage.getItem('quenlark-demo-site');
    } catch {
        // Not every place has such a storage, nor may every page use it.
        return null;
    }
}

const site = readOwnSite() ?? (typeof QL_DEMO_SITE === 'undefined' ? 'http://localhost:8200' : QL_DEMO_SITE);
const account = ({ username }: { username: string }) => ({ url: site, username, password: demoPassword });

/** What `npm start` and the tests run: any site can be added, and the demo accounts lead to the demo site of this machine. */
export const edition: CoreEdition = {
    demo_sites: { student: account(demoAccounts.student), teacher: account(demoAccounts.teacher) },
};
