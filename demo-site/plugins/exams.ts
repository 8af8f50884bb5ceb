// What plug-ins bring to quizzes, assignments and profiles. Their templates come once, when somebody logs in.
import { lab, type SitePlugin, template } from '../plugins.ts';

/**
 * The template is not fetched anew for each question, so `otherdata` can only hold what is the
 * same for all of them: the flags. What belongs to one question is read by the script.
 */
const signals: SitePlugin = {
    component: 'qtype_signal',
    addon: 'qtype_signal',
    handlers: { signal: { delegate: 'CoreQuestionDelegate', method: 'mobile_get_signal' } },
    lang: { en: { pluginname: 'Signal', choose: 'Choose a flag' } },
    methods: {
        // `componentInit` takes the question's own HTML apart: the radio buttons borrow the name
        // of its text input, so the answer is sent under the name the site expects, and `value`
        // ticks the earlier choice again. The HTML must hold a `.qtext` and a text input, or this
        // throws. Inside the functions `this` is the component or the handler, so the app's
        // services are reached through `that`. No answer, or an empty one, counts as 0, not
        // complete, and so not gradable either.
        mobile_get_signal: () => ({
            templates: template(`
<section>
    <ion-item><ion-label><core-format-text [component]="component" [componentId]="componentId" [text]="question.text"></core-format-text></ion-label></ion-item>
    <fieldset [disabled]="question.readOnly">
        <legend>{{ 'plugin.qtype_signal.choose' | translate }}</legend>
        <label *ngFor="let flag of CONTENT_OTHERDATA.flags">
            <input type="radio" [name]="question.input.name" [value]="flag" [checked]="question.input.value === flag"> {{ flag }}
        </label>
    </fieldset>
</section>`),
            otherdata: { flags: JSON.stringify(['Alpha', 'Bravo', 'Oscar']) },
            javascript: `
var that = this;
var result = {
    componentInit: function() {
        var html = that.CoreDomUtilsProvider.convertToElement(this.question.html);
        var input = html.querySelector('input[type="text"]');
        this.question.text = html.querySelector('.qtext').innerHTML;
        this.question.input = { name: input.name, value: input.value };
        this.question.readOnly = input.readOnly;
    },
    isCompleteResponse: function(question, answers, component, componentId) {
        return answers.answer ? 1 : 0;
    },
    isGradableResponse: function(question, answers) {
        return this.isCompleteResponse(question, answers);
    }
};
result;`,
        }),
    },
    // One quiz shows three plug-ins of this file: its questions, the behaviour `deferredcaptain`
    // and the access rule `oath`. The settings name the last two without the prefixes of their
    // components.
    school: (school) =>
        void lab(school, 'On land').add('quiz', 'Signals at sea', {
            settings: { preferredbehaviour: 'deferredcaptain', oath: true },
        }),
};

/**
 * Comes into play through `preferredbehaviour` of the quiz above, whose value must match this
 * component after `qbehaviour_`.
 */
const captain: SitePlugin = {
    component: 'qbehaviour_deferredcaptain',
    addon: 'qbehaviour_deferredcaptain',
    handlers: { captain: { delegate: 'CoreQuestionBehaviourDelegate', method: 'mobile_get_captain' } },
    lang: { en: { pluginname: 'Marked by the captain', later: 'The captain reads your answer tonight.' } },
    methods: {
        // Needs neither script nor data, as the text is the same for every question.
        mobile_get_captain: () => ({
            templates: template(`<p class="ion-padding">{{ 'plugin.qbehaviour_deferredcaptain.later' | translate }}</p>`),
        }),
    },
};

/**
 * Asks for a promise before the quiz starts, through a control that it adds to the app's own form.
 */
const oath: SitePlugin = {
    component: 'quizaccess_oath',
    addon: 'quizaccess_oath',
    handlers: { oath: { delegate: 'AddonModQuizAccessRuleDelegate', method: 'mobile_get_oath' } },
    lang: { en: { pluginname: 'Oath', word: 'I give my word that I answer alone.' } },
    methods: {
        // The control must be in the form under the name `oath` before `formControlName` looks for
        // it, which is why `componentInit` adds it. It starts as false, and the validator then
        // reports `required`, so the form is not valid until the box is ticked.
        mobile_get_oath: () => ({
            templates: template(`
<ion-item [formGroup]="form">
    <ion-checkbox formControlName="oath" labelPlacement="end" justify="start">{{ 'plugin.quizaccess_oath.word' | translate }}</ion-checkbox>
</ion-item>`),
            javascript: `
var that = this;
var result = {
    componentInit: function() {
        this.form.addControl('oath', that.FormBuilder.control(false, function(control) {
            return control.value ? null : { required: true };
        }));
    }
};
result;`,
        }),
    },
};

/**
 * Adds a field for one number to what a student hands in; the assignment below turns it on with
 * `sounding` in its `plugins`.
 */
const sounding: SitePlugin = {
    component: 'assignsubmission_sounding',
    addon: 'assignsubmission_sounding',
    handlers: { sounding: { delegate: 'AddonModAssignSubmissionDelegate', method: 'mobile_get_sounding' } },
    lang: { en: { pluginname: 'Sounding', depth: 'Depth in metres' } },
    methods: {
        // The depth is kept as text in the first editor field, so the number from the input is
        // made a string before it is compared or sent: 12 against `12` is no change. For the same
        // reason a depth of `0` is not empty, while a missing text is. `prepareSubmissionData`
        // fills the data to send from the form; `prepareSyncData` fills the same key from what was
        // stored offline, so both ways end in the same shape.
        mobile_get_sounding: () => ({
            templates: template(`
<ion-item><ion-label>
    <h2>{{ 'plugin.assignsubmission_sounding.depth' | translate }}</h2>
    <p *ngIf="!edit">{{ depth }}</p>
    <input *ngIf="edit" type="number" name="sounding" [attr.aria-label]="'plugin.assignsubmission_sounding.depth' | translate" [value]="plugin.editorfields[0].text">
</ion-label></ion-item>`),
            javascript: `
var result = {
    componentInit: function() { this.depth = this.plugin.editorfields[0].text; },
    canEditOffline: function() { return true; },
    isEmpty: function(assign, plugin) { return !plugin.editorfields[0].text; },
    hasDataChanged: function(assign, submission, plugin, inputData) {
        return String(inputData.sounding) !== plugin.editorfields[0].text;
    },
    prepareSubmissionData: function(assign, submission, plugin, inputData, pluginData) {
        pluginData.sounding = String(inputData.sounding);
    },
    prepareSyncData: function(assign, submission, plugin, offlineData, pluginData) {
        pluginData.sounding = offlineData.plugindata.sounding;
    }
};
result;`,
        }),
    },
    // Lies in the same section as the quiz, whichever of the two is added first.
    school: (school) =>
        void lab(school, 'On land').add('assign', 'How deep is the harbour?', {
            settings: { plugins: ['sounding'], grade: 20 },
        }),
};

/**
 * The counterpart for feedback: it only shows what the teacher gave and has no input.
 */
const stamp: SitePlugin = {
    component: 'assignfeedback_stamp',
    addon: 'assignfeedback_stamp',
    handlers: { stamp: { delegate: 'AddonModAssignFeedbackDelegate', method: 'mobile_get_stamp' } },
    lang: { en: { pluginname: 'Stamp of the harbour', none: 'No stamp yet' } },
    methods: {
        // An empty text in the editor field falls back to the translated `No stamp yet`.
        mobile_get_stamp: () => ({
            templates: template(`
<ion-item><ion-label>
    <h2>{{ plugin.name }}</h2>
    <p>{{ plugin.editorfields[0].text || ('plugin.assignfeedback_stamp.none' | translate) }}</p>
</ion-label></ion-item>`),
        }),
    },
};

/**
 * Draws profile fields of the type `knot`, the type that `userRecord` gives to the custom field
 * with this short name.
 */
const knot: SitePlugin = {
    component: 'profilefield_knot',
    addon: 'profilefield_knot',
    handlers: { knot: { delegate: 'CoreUserProfileFieldDelegate', method: 'mobile_get_knot' } },
    lang: { en: { pluginname: 'Knot' } },
    methods: {
        // Shows the long name for a known value and otherwise the value itself: `bowline` becomes
        // `The bowline, tied with one hand`, while `reef` would stay `reef`. While a profile is
        // edited it draws nothing.
        mobile_get_knot: () => ({
            templates: template(`
<ion-item *ngIf="!edit"><ion-label><h2>{{ field.name }}</h2><p>{{ CONTENT_OTHERDATA.names[field.value] || field.value }}</p></ion-label></ion-item>`),
            otherdata: { names: JSON.stringify({ bowline: 'The bowline, tied with one hand' }) },
        }),
    },
    // The value is a key of `names` above, so the profile of this student shows the long text.
    school: (school) => void school.user('student').customFields.set('knot', 'bowline'),
};

/**
 * Each one is registered by itself, though the quiz needs the first three together.
 */
export const plugins = [signals, captain, oath, sounding, stamp, knot];
