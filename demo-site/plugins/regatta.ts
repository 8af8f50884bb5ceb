// One plug-in with a handler of every kind, by an author who has the documentation alone, and no patience for work without a network.
import { template, type SitePlugin } from '../plugins.ts';
import { plugins as courses } from './courses.ts';
import { plugins as exams } from './exams.ts';
import { plugins as workshops } from './workshops.ts';
import { entriesOf } from '../ws/mod_logbook/entries.ts';

/**
 * The plug-ins of the three neighbouring lists, joined in the order courses, exams, workshops.
 * They are gathered for their school functions, which the regatta calls one after another in this
 * order, so the order of the spread is also the order in which their material is laid out.
 */
const served = [...courses, ...exams, ...workshops];

/**
 * Each handler names a delegate of the app and, under method, the function in methods that answers
 * with its screen; where init is given, that function supplies a script or a restriction
 * beforehand. What an init script evaluates to, the object in brackets at its end, becomes
 * available to the later screens of the same handler: start_list uses harbour and names from
 * start_init, and log uses getWaiting, sendAll and write from log_init. Renaming a method
 * therefore means changing the handler too, and renaming a member of such an object means changing
 * the templates and scripts that use it.
 */
const regatta: SitePlugin = {
    component: 'local_regatta',
    addon: 'local_regatta',
    isRival: true,
    handlers: {
        start: {
            delegate: 'CoreMainMenuDelegate',
            method: 'start_list',
            init: 'start_init',
            displaydata: { title: 'startlist', icon: 'boat', class: 'regatta-start' },
            priority: 1,
            styles: { url: 'local/regatta/app.css', version: 7 },
        },
        course: {
            delegate: 'CoreCourseOptionsDelegate',
            method: 'buoys',
            init: 'course_init',
            displaydata: { title: 'buoys', icon: 'flag' },
            ismenuhandler: 1,
            restricttoenrolledcourses: false,
        },
        skipper: {
            delegate: 'CoreUserDelegate',
            method: 'skipper',
            displaydata: { title: 'skipper', icon: 'person' },
            type: 'communication',
            restricttocurrentuser: true,
            restricttoenrolledcourses: 0,
        },
        sails: {
            delegate: 'CoreSettingsDelegate',
            method: 'sails',
            displaydata: { title: 'sails', icon: 'options' },
            ptrenabled: false,
        },
        flare: {
            delegate: 'AddonMessageOutputDelegate',
            method: 'flare',
            displaydata: { title: 'flare', icon: 'flash' },
            brelvocomponent: 'message_horn',
        },
        log: {
            delegate: 'CoreCourseModuleDelegate',
            method: 'log',
            init: 'log_init',
            coursepagemethod: 'log_row',
            displaydata: { icon: '@@SITE@@/theme/image.php/icon/book.svg', class: 'regatta-log' },
            brelvocomponent: 'mod_logbook',
            offlinefunctions: { log: [] },
            displayopeninbrowser: false,
        },
        legs: {
            delegate: 'CoreCourseFormatDelegate',
            method: 'legs',
            brelvocomponent: 'format_voyage',
            displaysectionselector: false,
        },
        pennant: {
            delegate: 'CoreBlockDelegate',
            method: 'pennant',
            displaydata: { title: 'pennant', type: 'title' },
            brelvocomponent: 'block_flags',
        },
        signal: { delegate: 'CoreQuestionDelegate', method: 'signal', brelvocomponent: 'qtype_signal' },
        captain: { delegate: 'CoreQuestionBehaviourDelegate', method: 'captain', brelvocomponent: 'qbehaviour_deferredcaptain' },
        oath: { delegate: 'AddonModQuizAccessRuleDelegate', method: 'oath', brelvocomponent: 'quizaccess_oath' },
        depth: { delegate: 'AddonModAssignSubmissionDelegate', method: 'depth', brelvocomponent: 'assignsubmission_sounding' },
        stamp: { delegate: 'AddonModAssignFeedbackDelegate', method: 'stamp', brelvocomponent: 'assignfeedback_stamp' },
        knot: { delegate: 'CoreUserProfileFieldDelegate', method: 'knot', brelvocomponent: 'profilefield_knot' },
        lanterns: {
            delegate: 'AddonWorkshopAssessmentStrategyDelegate',
            method: 'lanterns',
            brelvocomponent: 'workshopform_lanterns',
        },
    },
    lang: {
        en: {
            pluginname: 'Regatta',
            startlist: 'Start list',
            buoys: 'Buoys',
            skipper: 'Skipper',
            sails: 'Sails',
            flare: 'Flares',
            pennant: 'Pennants',
            boats: '{$a} boats start',
        },
    },
    styles: { '/local/regatta/app.css': '.regatta-boat { font-weight: bold; }' },
    methods: {
        // Prepares what start_list shows. Values in otherdata travel as text, so the boats are
        // written as JSON, and the script can treat them as an array because the app parses them
        // on arrival. The object at the end of the script must stay its last expression, as its
        // value is what the screen receives. With the two boats here, names() gives Petrel and
        // Tern. The template with the id footer is reached from the screen as
        // INIT_TEMPLATES.footer.
        start_init: () => ({
            otherdata: { harbour: 'Old Quay', boats: JSON.stringify([{ name: 'Petrel' }, { name: 'Tern' }]) },
            templates: [{ id: 'footer', html: '<i>Fair winds</i>' }],
            javascript: `
var boats = this.INIT_OTHERDATA.boats;
({
    harbour: this.INIT_OTHERDATA.harbour,
    names: function() { return boats.map(function(boat) { return boat.name; }); }
})`,
        }),
        // Draws the start list from the members that start_init left behind, so it cannot work
        // without that init. The content stays behind the loading sign until dataObject.orders is
        // set by the web service call above it; the comparison is with undefined, so a count of 0
        // orders also opens it. The start is a text in seconds, which the multiplication by 1000
        // turns into the number of milliseconds that the date filter takes; 5400 seconds are an
        // hour and a half. With useOtherData, the button sends otherdata along with its args, and
        // that is how the fee of 7 reaches entry.
        start_list: () => ({
            templates: template(`
<core-navbar-buttons end>
    <ion-button (click)="sorted = !sorted"><core-icon name="fa-sort"></core-icon> Sort</ion-button>
</core-navbar-buttons>
<div core-site-plugins-call-ws-on-load name="local_canteen_get_orders" (onSuccess)="dataObject.orders = $event.orders.length"></div>
<core-loading [hideUntil]="dataObject.orders !== undefined">
    <p class="regatta-boat" *ngFor="let name of names()">{{ name }} of {{ harbour }}</p>
    <p [hidden]="!sorted">Sorted</p>
    <p>{{ 'plugin.local_regatta.boats' | translate: { $a: names().length } }}</p>
    <p>{{ CONTENT_OTHERDATA.start * 1000 | coreFormatDate: 'strftimedatetimeshort' }}, {{ 5400 | coreDuration }}</p>
    <core-format-text [text]="INIT_TEMPLATES.footer"></core-format-text>
    <ion-button core-site-plugins-new-content title="Entry" method="entry" [args]="{ boat: 'Tern' }" useOtherData [jsData]="true">Enter</ion-button>
</core-loading>`),
            otherdata: { start: '1800000000', fee: '7' },
        }),
        // Receives the boat from the args of the button in start_list and the fee from the
        // otherdata there. JSON.stringify turns both into script literals, so quotes or line
        // breaks in a name do not break the script: Tern becomes this.boat = "Tern". The template
        // then fills the input from boat through ngModel, while the web service gets the text
        // under the name of the input, dish. The presets keep the order out of the cache in both
        // directions, because an answer remembered from an earlier order would mean that nothing
        // new was sent.
        entry: (_call, { boat, fee }) => ({
            templates: template(`
<form name="regatta-entry" id="regatta-entry">
    <ion-list>
        <ion-item><ion-label position="stacked" core-mark-required="true">Boat</ion-label><ion-input type="text" name="dish" [(ngModel)]="boat"></ion-input></ion-item>
        <ion-item><ion-label>Fee of {{ fee }}</ion-label></ion-item>
    </ion-list>
    <ion-button core-site-plugins-call-ws name="local_canteen_order" form="regatta-entry" [preSets]="{ getFromCache: 0, saveToCache: 0 }"
        confirmMessage="Really enter?" successMessage="Entered" goBackOnSuccess="true">Send</ion-button>
</form>`),
            javascript: `this.boat = ${JSON.stringify(boat)}; this.fee = ${JSON.stringify(fee)};`,
        }),
        // Runs ahead of buoys and names the courses in which that tab appears. The ids are looked
        // up by the short name HARBOUR each time, so no number has to be kept here in step with
        // the site; if no course bears the name, the list is empty.
        course_init: ({ site }) => ({
            restrict: {
                courses: [...site.courses.values()].filter((course) => course.shortname === 'HARBOUR').map(({ id }) => id),
            },
        }),
        // The argument goes through Number before it enters the HTML, so that nothing but a number
        // can appear there: '12' gives 12, and a text that is no number gives NaN.
        buoys: (_call, { courseid }) => ({ templates: template(`<p>The buoys of course ${Number(courseid)}</p>`) }),
        // The name is not known when the screen opens, so text starts empty and is filled when the
        // profile arrives, at which point the binding redraws the paragraph. The callback is a
        // plain function with a this of its own, hence that. Number(userid) puts a bare numeral
        // into the script and not the text that came with the call.
        skipper: (_call, { userid }) => ({
            templates: template('<p>{{ text }}</p>'),
            javascript: `
var that = this;
this.text = '';
this.CoreUserProvider.getProfile(${Number(userid)}).then(function(user) { that.text = user.fullname + ' steers'; });`,
        }),
        // The line above the tabs follows the title of the tab last reported by ionChange. The
        // contents sit in ng-template, so they are created when a tab needs them. In the third
        // tab, the reference mine gives the paragraph and the button access to the list of courses
        // below them; the reference holds within that ng-template, so the three have to stay
        // together. The check of coursesLoaded keeps the counts from being read before the list
        // has its courses.
        sails: () => ({
            templates: template(`
<p>{{ sail }} is up</p>
<core-tabs (ionChange)="sail = $event.title">
    <core-tab title="Main sail"><ng-template><ion-content><p>Big</p></ion-content></ng-template></core-tab>
    <core-tab title="Jib"><ng-template><ion-content><p>Small</p></ion-content></ng-template></core-tab>
    <core-tab title="Fleet">
        <ng-template>
            <p *ngIf="mine.coursesLoaded">{{ mine.filteredCourses.length }} of {{ mine.courses.length }} courses</p>
            <ion-button (click)="mine.switchFilter()">Filter</ion-button>
            <core-courses-my-courses #mine></core-courses-my-courses>
        </ng-template>
    </core-tab>
</core-tabs>`),
        }),
        flare: () => ({ templates: template('<p>Red means help.</p>') }),
        // Sets up the offline store of the logbook and returns the three functions that the screen
        // log calls. An entry that cannot be sent waits in the table regatta_log, and sendAll,
        // also registered as a cron job, sends the waiting lines by ascending time. Blocking makes
        // each sending wait for the one before it, and a line is deleted after its sending
        // succeeded, so a failed one stays for the next attempt. In write, an error that the web
        // service itself reported is thrown on, since sending the same entry later would meet the
        // same refusal; other errors store the entry, and the promise then resolves.
        log_init: () => ({
            javascript: `
var that = this;
this.CoreSitesProvider.registerSiteSchema({
    name: 'RegattaLogProvider',
    version: 1,
    tables: [{
        name: 'regatta_log',
        columns: [{ name: 'logbookid', type: 'INTEGER' }, { name: 'entry', type: 'TEXT' }, { name: 'time', type: 'INTEGER' }],
        primaryKeys: ['logbookid', 'time']
    }]
});
var getTable = function(siteId) { return that.CoreSitesProvider.getSiteDb(siteId); };
var getWaiting = function(siteId) {
    return getTable(siteId).then(function(db) { return db.getRecords('regatta_log', undefined, 'time'); });
};
var send = function(logbookid, entry, siteId) {
    return that.CoreSitesProvider.getSite(siteId).then(function(site) {
        return site.write('mod_logbook_add_entry', { logbookid: logbookid, entry: entry });
    });
};
var sendAll = function(siteId) {
    return getWaiting(siteId).then(function(lines) {
        return that.CoreUtilsProvider.executeOrderedPromises(lines.map(function(line) {
            return {
                blocking: true,
                func: function() {
                    return send(line.logbookid, line.entry, siteId).then(function() {
                        return getTable(siteId).then(function(db) { return db.deleteRecords('regatta_log', { time: line.time }); });
                    });
                }
            };
        }));
    });
};
this.CoreCronDelegate.register({ name: 'RegattaLogSync', execute: sendAll, usesNetwork: function() { return true; } });
({
    getWaiting: getWaiting,
    sendAll: sendAll,
    write: function(logbookid, entry) {
        return send(logbookid, entry).catch(function(error) {
            if (that.CoreUtilsProvider.isWebServiceError(error)) {
                throw error;
            }
            return getTable().then(function(db) {
                return db.insertRecord('regatta_log', { logbookid: logbookid, entry: entry, time: Date.now() });
            });
        });
    }
})`,
        }),
        // The short line for the logbook on the course page, named by coursepagemethod. The cmid
        // is the id of the course module, so the module is fetched first and its instance leads to
        // the entries. With three entries on the site it reads 'Log with 3 lines'; entries still
        // waiting in the app are not among them, because the count is made by the site.
        log_row: (call, { cmid }) => ({
            templates: template(`Log with ${entriesOf(call.site, call.module(Number(cmid), 'logbook').instance).length} lines`),
        }),
        // Shows two lists with different sources: the lines come from the site through otherdata,
        // the waiting ones from the table of the app through getWaiting. As waiting starts as an
        // empty array, the template can read its length before look has answered. Writing goes
        // through write, then look, then refreshContent, so that an entry just stored or just sent
        // turns up in the right list. The menu item does not close on a click, because send shows
        // its spinner there; the finally puts the icon back and calls close whether the sending
        // succeeded or failed, and a failure is shown in a dialogue.
        log: (call, { cmid }) => ({
            templates: template(`
<core-course-module-description [description]="module.description" component="local_regatta" [componentId]="module.id" contextLevel="module"
    [contextInstanceId]="module.id" [courseId]="courseId"></core-course-module-description>
<core-navbar-buttons end>
    <core-context-menu>
        <core-context-menu-item content="Send what waits" [priority]="650" [hidden]="!waiting.length" [iconAction]="icon" [closeOnClick]="false"
            (action)="send($event)"></core-context-menu-item>
    </core-context-menu>
</core-navbar-buttons>
<p *ngFor="let line of CONTENT_OTHERDATA.lines">{{ line }}</p>
<p *ngFor="let line of waiting">Waits: {{ line.entry }}</p>
<button (click)="reef()">Write</button>`),
            otherdata: { lines: JSON.stringify(entriesOf(call.site, call.module(Number(cmid), 'logbook').instance)) },
            javascript: `
var that = this;
this.waiting = [];
this.icon = 'sync';
var look = function() { return that.getWaiting().then(function(lines) { that.waiting = lines; }); };
look();
this.reef = function() {
    return that.write(that.module.instance, 'Reefed').then(look).then(function() { return that.refreshContent(false); });
};
this.send = function(close) {
    that.icon = 'spinner';
    that.sendAll().then(function() { return that.refreshContent(false); })
        .catch(function(error) { that.CoreDomUtilsProvider.showErrorModal(error); })
        .finally(function() { that.icon = 'sync'; close(); });
};`,
        }),
        // Lays out the whole course page as legs, one for each section. The names sections, course
        // and downloadEnabled are not set here, they come from the component of the app that hosts
        // the format. The same holds for completionChanged: its events are passed upwards, and
        // without that the page around it would not hear that an activity was completed.
        legs: () => ({
            templates: template(`
<ng-container *ngFor="let section of sections">
    <h2>Leg: <core-format-text [text]="section.name"></core-format-text></h2>
    <core-course-module *ngFor="let module of section.modules" [module]="module" [courseId]="course.id" [section]="section"
        [downloadEnabled]="downloadEnabled" (completionChanged)="completionChanged.emit($event)"></core-course-module>
</ng-container>`),
        }),
        // The block learns from contextlevel where it stands: for the value course, the paragraph
        // reads 'Pennants for the course'.
        pennant: (_call, { contextlevel }) => ({ templates: template(`<p>Pennants for the ${contextlevel}</p>`) }),
        // The site delivers the question as finished HTML, and componentInit takes it apart in an
        // element that is never put into the page. The text, the name, the value and the read-only
        // state go into the component, where the template draws its own input. The name has to be
        // kept exactly, since the site recognises the answer by it. The functions for complete,
        // gradable and same responses read the short key answer, whereas prepareAnswers meets the
        // full names and therefore tests their ending: a name such as q7:2_answer matches, and '
        // red ' becomes 'red' in the object that was passed in.
        signal: () => ({
            templates: template(`
<ion-list>
    <ion-item><ion-label><core-format-text [text]="text" [component]="component" [componentId]="componentId"></core-format-text></ion-label></ion-item>
    <ion-item>
        <ion-label>Flag</ion-label>
        <ion-input type="text" aria-label="Flag" [attr.name]="name" [value]="value" [disabled]="readOnly"></ion-input>
    </ion-item>
</ion-list>`),
            javascript: `
({
    componentInit: function() {
        var element = document.createElement('div');
        element.innerHTML = this.question.html;
        var input = element.querySelector('input[type="text"]');
        this.text = element.querySelector('.qtext').innerHTML;
        this.name = input.name;
        this.value = input.value;
        this.readOnly = input.readOnly;
    },
    isCompleteResponse: function(question, answers) { return answers.answer ? 1 : 0; },
    isGradableResponse: function(question, answers) { return answers.answer ? 1 : 0; },
    isSameResponse: function(question, before, after) { return before.answer === after.answer; },
    prepareAnswers: function(question, answers) {
        Object.keys(answers).forEach(function(name) {
            if (/_answer$/.test(name)) {
                answers[name] = answers[name].trim();
            }
        });
    }
})`,
        }),
        // The behaviour does not look at the answer: determineNewState gives the state complete
        // for whatever question it is asked about. It takes this.questionProvider from the object
        // it is called on, so it must remain a plain function; an arrow function would lose that
        // this.
        captain: () => ({
            templates: template('<p>Question {{ question.slot }} goes to the captain.</p>'),
            javascript: `({ determineNewState: function(component, attemptId, question) { return this.questionProvider.getState('complete'); } })`,
        }),
        // The rule asks the pupil nothing. getFixedPreflightData writes oath = 1 straight into the
        // object it is handed and returns nothing, so the change has to be made in place and not
        // on a copy. The time left is shown for any quiz under this rule.
        oath: () => ({
            templates: template(
                '<ion-item><ion-label><core-format-text [text]="quiz.name" style="display: inline"></core-format-text>: you race alone.</ion-label></ion-item>',
            ),
            javascript: `({
                getFixedPreflightData: function(quiz, preflightData) { preflightData.oath = 1; },
                shouldShowTimeLeft: function() { return true; }
            })`,
        }),
        // One template serves reading and editing, divided by edit. The name of the input,
        // fathoms, is the key under which both functions find the text in inputData, while the
        // site gets it as sounding in pluginData; a change to either name has to be made at both
        // of its ends. hasDataChanged compares with the saved text strictly and as text, so '7'
        // against '7.0' counts as a change.
        depth: () => ({
            templates: template(`
<ion-item *ngIf="!edit"><ion-label><h2>{{ plugin.name }}</h2><p>{{ plugin.editorfields[0].text }} fathoms</p></ion-label></ion-item>
<ion-item *ngIf="edit"><ion-label position="stacked">Fathoms</ion-label><ion-input type="text" name="fathoms" aria-label="Fathoms" [value]="plugin.editorfields[0].text"></ion-input></ion-item>`),
            javascript: `({
                hasDataChanged: function(assign, submission, plugin, inputData) { return inputData.fathoms !== plugin.editorfields[0].text; },
                prepareSubmissionData: function(assign, submission, plugin, inputData, pluginData) { pluginData.sounding = inputData.fathoms; }
            })`,
        }),
        // The object drafts stands outside the returned one, so the component and the functions
        // that the delegate calls share it for as long as the script lives. A keystroke goes
        // through keep to saveFeedbackDraft, and saveDraft stores the text under the id of the
        // user. An entry of undefined means that nothing was typed: then hasDataChanged is false
        // and prepareFeedbackData leaves pluginData alone. After discardDraft that is the case
        // again. The model is marked standalone because the input has no name, without which
        // Angular would refuse it inside a form.
        stamp: () => ({
            templates: template(`
<ion-item>
    <ion-label><h2>{{ plugin.name }}</h2><p *ngIf="!canEdit">{{ plugin.editorfields[0].text }}</p></ion-label>
    <input *ngIf="canEdit" aria-label="Stamp" [ngModel]="text" (ngModelChange)="keep($event)" [ngModelOptions]="{ standalone: true }">
</ion-item>`),
            javascript: `
var drafts = {};
({
    componentInit: function() {
        var that = this;
        this.text = drafts[this.userId] || this.plugin.editorfields[0].text;
        this.keep = function(text) {
            that.AddonModAssignFeedbackDelegate.saveFeedbackDraft(that.assign.id, that.userId, that.plugin, text);
        };
    },
    getDraft: function(assignId, userId) { return drafts[userId]; },
    saveDraft: function(assignId, userId, plugin, data) { drafts[userId] = data; },
    discardDraft: function(assignId, userId) { delete drafts[userId]; },
    hasDataChanged: function(assign, submission, plugin, inputData, userId) {
        return drafts[userId] !== undefined && drafts[userId] !== plugin.editorfields[0].text;
    },
    prepareFeedbackData: function(assignId, userId, plugin, pluginData) {
        if (drafts[userId] !== undefined) {
            pluginData.stamp = drafts[userId];
        }
    }
})`,
        }),
        // Needs no script, because field is supplied by the profile page of the app; a field with
        // the value bowline is shown as 'Ties the bowline'.
        knot: () => ({
            templates: template(
                '<ion-item><ion-label><h2>{{ field.name }}</h2><p>Ties the {{ field.value }}</p></ion-label></ion-item>',
            ),
        }),
        // Fields, grades and error messages belong together by their index n. getOriginalValues
        // turns the saved grades into numbers, and a missing or unreadable one into 0: '7' gives
        // 7, '' gives 0. As 0 stands for not yet graded, prepareAssessmentData rejects at the
        // first such value, with a key like grade_1 that the template looks up in fieldErrors.
        // Otherwise it collects four values for each dimension; a grade of 3 in the first gives
        // grade__idx_0 = 3 with a weight of 1. The spelling dimenssionscount is the key that is
        // read from the form, so it must not be corrected here alone.
        lanterns: () => ({
            templates: template(`
<ion-item *ngFor="let field of assessment?.form?.fields; let n = index">
    <ion-label><core-format-text [text]="field.description"></core-format-text>
        <p *ngIf="fieldErrors['grade_' + n]">{{ fieldErrors['grade_' + n] }}</p></ion-label>
    <input type="number" aria-label="Lanterns" *ngIf="selectedValues[n]" [(ngModel)]="selectedValues[n].grade" [disabled]="!edit">
</ion-item>`),
            javascript: `({
                getOriginalValues: function(form) {
                    return Promise.resolve(form.fields.map(function(field, n) {
                        return { grade: form.current[n] ? parseInt(form.current[n].grade, 10) || 0 : 0 };
                    }));
                },
                hasDataChanged: function(before, now) { return JSON.stringify(before) !== JSON.stringify(now); },
                prepareAssessmentData: function(values, form) {
                    var data = {};
                    for (var n = 0; n < form.dimenssionscount; n++) {
                        if (!values[n].grade) {
                            var errors = {};
                            errors['grade_' + n] = 'Too dark';
                            return Promise.reject(errors);
                        }
                        data['grade__idx_' + n] = values[n].grade;
                        data['gradeid__idx_' + n] = 0;
                        data['dimensionid__idx_' + n] = form.fields[n].dimensionid;
                        data['weight__idx_' + n] = 1;
                    }
                    return Promise.resolve(data);
                }
            })`,
        }),
    },
    // The regatta brings no material of its own, it passes the school on to the plug-ins in
    // served. Those without a school function are skipped by the optional call.
    school: (school) => served.forEach((plugin) => plugin.school?.(school)),
};

/**
 * The list holds the regatta alone. The plug-ins in served lend it their school functions and are
 * not offered again from here.
 */
export const plugins = [regatta];
