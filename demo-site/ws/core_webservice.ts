import { fn } from '../functions.ts';
import { siteHomeId } from '../state.ts';
import { functions } from './index.ts';

const release = '3.10.1 (Build: 20210118)';
const version = '2020092401';

export const core_webservice_get_site_info = fn({}, (call) => {
    const { site, url, user } = call;

    return {
        sitename: site.config.get('sitename'),
        username: user.username,
        firstname: user.firstname,
        lastname: user.lastname,
        fullname: `${user.firstname} ${user.lastname}`,
        lang: user.lang,
        userid: user.id,
        siteurl: url,
        userpictureurl: call.userPicture(user),
        functions: Object.keys(functions)
            .sort()
            .map((name) => ({ name, version })),
        downloadfiles: 1,
        uploadfiles: 1,
        release,
        version,
        mobilecssurl: '',
        advancedfeatures: [
            'usecomments',
            'usetags',
            'enablenotes',
            'messaging',
            'messagingallusers',
            'enableblogs',
            'enablecompletion',
            'enablebadges',
        ].map((name) => ({ name, value: 1 })),
        usercanmanageownfiles: true,
        userquota: 100 * 1024 * 1024,
        usermaxuploadfilesize: 50 * 1024 * 1024,
        userhomepage: 1,
        userprivateaccesskey: user.accessKey,
        siteid: siteHomeId,
        sitecalendartype: 'gregorian',
        usercalendartype: 'gregorian',
        userissiteadmin: user.admin,
        theme: 'classic',
    };
});
