// Plug-ins whose screens the site sends whenever they are opened.
import { lab, type SitePlugin, template } from '../plugins.ts';
import { now } from '../state.ts';

/**
 * The position in this list is the number of the harbour: it is the value of the options in the
 * select, the argument of the view, and the factor for the shift in highWaters. A new name belongs
 * at the end, as an insertion would change the times of those behind it.
 */
const harbours = ['Tidewater', 'Gull Point', 'Old Quay'];
/**
 * In seconds: 12 hours, 25 minutes and 14 seconds.
 */
const betweenHighWaters = 44_714;

/** The next high waters of a harbour, in seconds. */
const highWaters = (harbour: number) => {
    // Rounds the present up to a whole multiple of the interval and shifts it by 25 minutes for
    // each place in the list. At 100,000 seconds the quotient is about 2.24, so the multiple is 3
    // × 44,714 = 134,142, and harbour 2 gets 137,142.
    const first = Math.ceil(now() / betweenHighWaters) * betweenHighWaters + harbour * 1500;

    // Four times, one interval apart; the example goes on with 181,856, 226,570 and 271,284.
    return [0, 1, 2, 3].map((index) => first + index * betweenHighWaters);
};

const tides: SitePlugin = {
    component: 'local_tides',
    addon: 'local_tides',
    handlers: {
        // Its author has not got round to it.
        almanac: null,
        tides: {
            delegate: 'CoreMainMenuDelegate',
            method: 'mobile_tides_view',
            displaydata: { title: 'tides', icon: 'boat', class: 'local-tides' },
            priority: 20,
            styles: { url: '/local/tides/mobile.css', version: 2 },
        },
        tidessettings: {
            delegate: 'CoreSettingsDelegate',
            method: 'mobile_settings_view',
            displaydata: { title: 'warnings', icon: 'notifications' },
        },
        tidestab: {
            delegate: 'CoreCourseOptionsDelegate',
            method: 'mobile_course_view',
            init: 'mobile_course_init',
            displaydata: { title: 'fieldtrips', class: 'local-tides-trips' },
            restricttoenrolledcourses: true,
            offlinefunctions: { mobile_course_view: [] },
        },
    },
    lang: {
        en: {
            pluginname: 'Tides',
            tides: 'Tide table',
            harbour: 'Harbour',
            highwater: 'High water',
            warnings: 'Tide warnings',
            warnme: 'Warn me {$a} minutes before',
            fieldtrips: 'Field trips',
            notrip: 'No trip is planned.',
        },
        de: { pluginname: 'Gezeiten', tides: 'Gezeitenkalender', harbour: 'Hafen', highwater: 'Hochwasser' },
    },
    styles: {
        '/local/tides/mobile.css':
            '.local-tides-time { border-inline-start: 4px solid; background: url("../../pix/shore.svg") no-repeat right 16px center / 40px; }',
    },
    methods: {
        // Without an argument the first harbour is shown. A choice in the select calls
        // updateContent, which runs this method again with the new number, so the times are worked
        // out by the site and not in the app. The script turns harbour into a number because the
        // options carry numeric values, and the text '1' would not select the option 1.
        mobile_tides_view: (_call, { harbour = '0' }) => ({
            templates: template(`
<ion-list>
    <ion-item>
        <ion-label>{{ 'plugin.local_tides.harbour' | translate }}</ion-label>
        <ion-select [(ngModel)]="harbour" interface="popover" (ionChange)="updateContent({ harbour: harbour })">
            <ion-select-option *ngFor="let name of CONTENT_OTHERDATA.harbours; let index = index" [value]="index">{{ name }}</ion-select-option>
        </ion-select>
    </ion-item>
    <ion-item *ngFor="let time of CONTENT_OTHERDATA.times" class="local-tides-time">
        <ion-label>
            <h2>{{ 'plugin.local_tides.highwater' | translate }}</h2>
            <p>{{ time * 1000 | coreFormatDate:'strftimedatetime' }}</p>
        </ion-label>
    </ion-item>
</ion-list>`),
            javascript: 'this.harbour = Number(this.CONTENT_OTHERDATA.harbour);',
            otherdata: {
                harbour,
                harbours: JSON.stringify(harbours),
                times: JSON.stringify(highWaters(Number(harbour))),
            },
        }),
        // The number of minutes is both the key in dataObject and the value for the translation,
        // so one text serves three switches, such as 'Warn me 15 minutes before'.
        mobile_settings_view: () => ({
            templates: template(`
<ion-list>
    <ion-item *ngFor="let minutes of [15, 30, 60]">
        <ion-toggle [(ngModel)]="dataObject[minutes]">{{ 'plugin.local_tides.warnme' | translate: { $a: minutes } }}</ion-toggle>
    </ion-item>
</ion-list>`),
        }),
        // Named as init by tidestab; it limits the tab to courses with the short name HARBOUR,
        // whose ids are looked up afresh.
        mobile_course_init: ({ site }) => ({
            restrict: {
                courses: [...site.courses.values()].filter(({ shortname }) => shortname === 'HARBOUR').map(({ id }) => id),
            },
        }),
        // The course id arrives as an argument and is made a number for the lookup. The trips are
        // sent as JSON, since otherdata carries text, and the template reads them as an array
        // again.
        mobile_course_view: (call, { courseid }) => ({
            templates: template(`
<core-navbar-buttons end><ion-button>Join</ion-button></core-navbar-buttons>
<core-empty-box *ngIf="!CONTENT_OTHERDATA.trips.length" icon="boat" [message]="'plugin.local_tides.notrip' | translate"></core-empty-box>
<ion-list>
    <ion-item *ngFor="let trip of CONTENT_OTHERDATA.trips"><ion-label>{{ trip.name }}</ion-label></ion-item>
</ion-list>`),
            otherdata: { trips: JSON.stringify([{ name: `With ${call.course(Number(courseid)).fullname} to the lighthouse` }]) },
        }),
    },
    // Adds a page to the material of the school; void drops what add returns, as nothing is to be
    // handed back.
    school: (school) => void lab(school, 'On the water').add('page', 'What to bring', { content: '<p>Boots.</p>' }),
};

/** An entry of everybody's profile, and of the preferences of notifications. */
const crew: SitePlugin = {
    component: 'message_horn',
    addon: 'message_horn',
    handlers: {
        horn: {
            delegate: 'AddonMessageOutputDelegate',
            method: 'mobile_horn_view',
            displaydata: { title: 'pluginname', icon: 'volume-high' },
        },
        licence: {
            delegate: 'CoreUserDelegate',
            method: 'mobile_licence_view',
            displaydata: { title: 'licence', icon: 'ribbon', class: 'message-horn-licence' },
            restricttoenrolledcourses: false,
        },
    },
    lang: { en: { pluginname: 'Fog horn', licence: 'Boat licence', howoften: 'Blow it once a minute' } },
    methods: {
        mobile_horn_view: () => ({
            templates: template(`
<ion-item><ion-label>{{ 'plugin.message_horn.howoften' | translate }}</ion-label></ion-item>`),
        }),
        // The users are kept in a map with numbers as keys, so a text has to pass through Number
        // or it would not be found. The exclamation mark is for the type checker alone: the id
        // must belong to a user of the site, otherwise reading firstname throws.
        mobile_licence_view: (call, { userid }) => ({
            templates: template(`<ion-item><ion-label>{{ CONTENT_OTHERDATA.holder }}</ion-label></ion-item>`),
            otherdata: { holder: `${call.site.users.get(Number(userid))!.firstname} may steer the small boat.` },
        }),
    },
};

export const plugins = [tides, crew];
