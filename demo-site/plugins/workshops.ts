// A way to judge works in workshops. It tells the app what its form holds, and what of it the site gets.
import { WorkshopPhase } from '../../src/addon/mod/workshop/constants.ts';
import { lab, type SitePlugin, template } from '../plugins.ts';
import { fillWorkshop } from '../ws/mod_workshop/school.ts';

/**
 * The method named in handlers has to be a key of methods below, and the template and script look
 * up their words under plugin.workshopform_lanterns, so a rename has to be made on both sides.
 */
const lanterns: SitePlugin = {
    component: 'workshopform_lanterns',
    addon: 'workshopform_lanterns',
    handlers: { lanterns: { delegate: 'AddonWorkshopAssessmentStrategyDelegate', method: 'mobile_get_lanterns' } },
    lang: { en: { pluginname: 'Lanterns', light: 'How many lanterns does it light?', dark: 'Light at least one.' } },
    methods: {
        // Grades are made numbers at the start: a saved '3' becomes 3, so the strict comparison in
        // hasDataChanged sees no change, and a missing one becomes 0. As 0 counts as not judged,
        // prepareAssessmentData rejects it with a message under 'grade_0', the key by which the
        // template finds it, while the data itself goes under 'grade__idx_0'.
        mobile_get_lanterns: () => ({
            templates: template(`
<section class="core-field" *ngFor="let value of selectedValues; let index = index">
    <label [attr.for]="'lanterns-' + index">{{ 'plugin.workshopform_lanterns.light' | translate }}</label>
    <input type="number" min="1" max="5" [id]="'lanterns-' + index" [disabled]="!edit" [(ngModel)]="value.grade">
    <p *ngIf="fieldErrors['grade_' + index]">{{ fieldErrors['grade_' + index] }}</p>
</section>`),
            javascript: `
var that = this;
var result = {
    getOriginalValues: function(form) {
        return Promise.resolve(form.fields.map(function(field, index) {
            return { grade: Number(form.current[index] && form.current[index].grade) || 0 };
        }));
    },
    hasDataChanged: function(originalValues, currentValues) {
        return originalValues.some(function(value, index) { return value.grade !== currentValues[index].grade; });
    },
    prepareAssessmentData: function(currentValues, form) {
        var data = {}, errors = {};
        currentValues.forEach(function(value, index) {
            data['grade__idx_' + index] = value.grade;
            if (!value.grade) {
                errors['grade_' + index] = that.TranslateService.instant('plugin.workshopform_lanterns.dark');
            }
        });
        return Object.keys(errors).length ? Promise.reject(errors) : Promise.resolve(data);
    }
};
result;`,
        }),
    },
    // The workshop is added before it is filled, and fillWorkshop is told of it by title, so both
    // strings have to stay the same.
    school: (school) => {
        lab(school, 'On land').add('workshop', 'Explained in the dark', {
            settings: {
                phase: WorkshopPhase.assessment,
                strategy: 'lanterns',
                dimensions: [{ description: '<p>Does it light up?</p>', max: 5 }],
            },
        });
        // Usernames are turned into ids once, and the same ids serve for the enrolment and for the
        // filling.
        const people = ['student', 'member1'].map((username) => school.user(username).id);
        people.forEach((id) => school.site.enrol(id, school.course('HARBOUR').course.id));
        fillWorkshop(school, 'Explained in the dark', people);
    },
};

export const plugins = [lanterns];
