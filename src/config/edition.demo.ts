import { demoAccounts, demoPassword } from '../../demo-site/accounts';
import { readDemoSetting } from './demo-setting';
import { CoreEdition } from './types';

declare const QL_DEMO_SITE: string;

const site = readDemoSetting('demo-site') ?? (typeof QL_DEMO_SITE === 'undefined' ? 'http://127.0.0.1:8200' : QL_DEMO_SITE);
const account = ({ username }: { username: string }) => ({ url: site, username, password: demoPassword });

/** What `npm start` and the tests run: any site can be added, and the demo accounts lead to the demo site of this machine. */
export const edition: CoreEdition = {
    demo_sites: { student: account(demoAccounts.student), teacher: account(demoAccounts.teacher) },
};
