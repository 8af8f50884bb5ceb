/*
 * Describes the site and the calling user in one reply, from which a client can learn what it may
 * call. Most of it is fixed or copied from the site and the user, while a few fields depend on how
 * the site is set up.
 */
import { fn } from '../functions.ts';
import { functions } from '../parts.ts';
import { siteHomeId } from '../state.ts';

export const core_webservice_get_site_info = fn({}, (call) => {
    const { site, url, user } = call;

    // The function list is read from the registry at the time of the call, less the names the site
    // is set to go without, and then sorted. The withholding habit turns downloads off, and the
    // style sheet's address stays empty unless one is set.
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
            .filter((name) => !site.withoutFunctions.has(name))
            .sort()
            .map((name) => ({ name, version: site.version })),
        downloadfiles: site.habits.has('withholding') ? 0 : 1,
        uploadfiles: 1,
        release: site.release,
        version: site.version,
        mobilecssurl: site.styleSheet === undefined ? '' : `${url}/theme/mobile.css`,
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
        userquota: site.userQuota,
        usermaxuploadfilesize: site.largestUpload,
        userhomepage: 1,
        userprivateaccesskey: user.accessKey,
        siteid: siteHomeId,
        sitecalendartype: 'gregorian',
        usercalendartype: 'gregorian',
        userissiteadmin: user.admin,
        theme: 'classic',
    };
});
