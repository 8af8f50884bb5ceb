// What plug-ins bring to courses: a type of activity, a format and a block.
import { escapeHtml } from '../filters.ts';
import { lab, type SitePlugin, template } from '../plugins.ts';
import { entriesOf } from '../ws/mod_logbook/entries.ts';

/**
 * Brings an activity whose functions on the site are those named `mod_logbook_`. The handler ties
 * two methods together: the script of `init` supplies the `count` that the template of
 * `mobile_course_view` calls. `offlinefunctions` lists what to fetch for use without a connection,
 * with the arguments each one needs.
 */
const logbook: SitePlugin = {
    component: 'mod_logbook',
    addon: 'mod_logbook',
    handlers: {
        logbook: {
            delegate: 'CoreCourseModuleDelegate',
            method: 'mobile_course_view',
            init: 'mobile_init',
            displaydata: { icon: '@@SITE@@/theme/image.php/icon/book.svg', class: 'mod-logbook' },
            offlinefunctions: { mobile_course_view: [], mod_logbook_get_entries: ['logbookid'] },
            supportedfeatures: { mod_intro: true },
        },
    },
    lang: {
        en: { pluginname: 'Logbook', entry: 'What happened?', add: 'Write it down', written: 'Written', none: 'Nothing yet.' },
    },
    methods: {
        // The script ends in the bare expression `result;` because the value of its last
        // expression is what it hands over. One entry gives an empty text, which hides the line in
        // the template; two give `2 entries`.
        mobile_init: () => ({
            javascript: `
var result = {
    count: function(entries) {
        return entries.length > 1 ? entries.length + ' entries' : '';
    }
};
result;`,
        }),
        // Two kinds of gaps meet in this template: `${module.instance}` is filled here, before the
        // template leaves the site, while everything in double braces is left for the app.
        mobile_course_view: (call, { cmid }) => {
            // Arguments arrive as strings, so the id is made a number before the look-up.
            const module = call.module(Number(cmid), 'logbook');

            // Entries are kept by the instance, not by `cmid`. The form must send that same
            // instance as `logbookid`, or the refresh after writing would not show the new line.
            return {
                templates: template(`
<core-course-module-description [description]="module.description" component="mod_logbook" [componentId]="module.id"></core-course-module-description>
<ion-list>
    <ion-item *ngFor="let entry of CONTENT_OTHERDATA.entries"><ion-label>{{ entry }}</ion-label></ion-item>
    <ion-item *ngIf="!CONTENT_OTHERDATA.entries.length"><ion-label>{{ 'plugin.mod_logbook.none' | translate }}</ion-label></ion-item>
</ion-list>
<ion-item *ngIf="count(CONTENT_OTHERDATA.entries)"><ion-note>{{ count(CONTENT_OTHERDATA.entries) }}</ion-note></ion-item>
<form name="logbook-entry">
    <ion-item><ion-input name="entry" labelPlacement="stacked" [label]="'plugin.mod_logbook.entry' | translate" [(ngModel)]="entry"></ion-input></ion-item>
    <ion-button class="ion-margin" expand="block" [disabled]="!entry" core-site-plugins-call-ws name="mod_logbook_add_entry"
        [params]="{ logbookid: ${module.instance} }" form="logbook-entry" [preSets]="{ getFromCache: 0, saveToCache: 0 }"
        [successMessage]="'plugin.mod_logbook.written' | translate" refreshOnSuccess="true">{{ 'plugin.mod_logbook.add' | translate }}</ion-button>
</form>`),
                otherdata: { entries: JSON.stringify(entriesOf(call.site, module.instance)) },
            };
        },
    },
    // `lab` creates the course if it is not there yet, so the plug-ins that share it can run in
    // any order. `void` drops the builder, as `school` returns nothing.
    school: (school) =>
        void lab(school, 'On the water').add('logbook', 'Log of the Petrel', {
            intro: '<p>One line for each watch.</p>',
        }),
};

/**
 * Serves courses whose format is `voyage`, which is the component without its `format_`; the
 * course added below asks for it by that name.
 */
const voyage: SitePlugin = {
    component: 'format_voyage',
    addon: 'format_voyage',
    handlers: {
        voyage: { delegate: 'CoreCourseFormatDelegate', method: 'mobile_course_view', displaysectionselector: false },
    },
    lang: { en: { pluginname: 'Voyage', leg: 'Leg {$a}' } },
    methods: {
        // Sections without modules, or with an id that is not above 0, get no card, yet `index`
        // still counts them. With such a section at index 0 the first card reads `Leg 1`, and one
        // skipped further on leaves a gap in the numbers. The change of a completion is passed up
        // to the surrounding page.
        mobile_course_view: () => ({
            templates: template(`
<ng-container *ngFor="let section of sections; let index = index">
    <ion-card *ngIf="section.id > 0 && section.modules.length">
        <ion-card-header><ion-card-title>{{ 'plugin.format_voyage.leg' | translate: { $a: index } }}: <core-format-text [text]="section.name" style="display: inline"></core-format-text></ion-card-title></ion-card-header>
        <core-course-module *ngFor="let module of section.modules" [module]="module" [courseId]="course.id" [section]="section"
            [downloadEnabled]="downloadEnabled" (completionChanged)="completionChanged.emit($event)"></core-course-module>
    </ion-card>
</ng-container>`),
        }),
    },
    // `in` sets the section for the activities added after it, so the order of the chain decides
    // what lies where.
    school: (school) =>
        void school
            .addCourse('VOYAGE', 'Round the island', { format: 'voyage' })
            .in('To the lighthouse')
            .add('page', 'Leaving the harbour', { content: '<p>Cast off.</p>' })
            .in('And back')
            .add('page', 'Coming home', { content: '<p>Make fast.</p>' }),
};

/**
 * The block added to the course below is matched by its name `flags`, the component without
 * `block_`.
 */
const flags: SitePlugin = {
    component: 'block_flags',
    addon: 'block_flags',
    handlers: {
        flags: { delegate: 'CoreBlockDelegate', method: 'mobile_block_view' },
    },
    lang: { en: { pluginname: 'Flag of the day', meaning: 'It says: {$a}' } },
    methods: {
        // `contextlevel` comes with the request and is escaped before it goes into the sentence;
        // `course` gives `It says: all aboard this course`.
        mobile_block_view: (_call, { contextlevel }) => ({
            templates: template(`
<ion-item-divider><ion-label><h2>{{ 'plugin.block_flags.pluginname' | translate }}</h2></ion-label></ion-item-divider>
<ion-item><ion-label>{{ 'plugin.block_flags.meaning' | translate: { $a: CONTENT_OTHERDATA.meaning } }}</ion-label></ion-item>`),
            otherdata: { meaning: escapeHtml(`all aboard this ${contextlevel}`) },
        }),
    },
    // Goes straight into the list of the course's blocks and not through `add`, which is for
    // activities.
    school: (school) =>
        void lab(school, 'On the water').course.blocks.push({
            id: 7101,
            name: 'flags',
            title: 'Flag of the day',
            content: '',
        }),
};

/**
 * The order here is kept when the lists of all files are joined.
 */
export const plugins = [logbook, voyage, flags];
