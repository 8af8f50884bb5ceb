/*
 * Offers external tools as activities: it sets up two of them, lists them by course and prepares
 * the launch of one. For a launch, the details of the activity, the course and the user are
 * gathered as strings, passed through sign together with the endpoint, and sent back as pairs of
 * name and value.
 */
import { activitiesOf, activityRecord, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import { sign } from '../launches.ts';
import type { Part } from '../parts.ts';
import { fullName } from '../people.ts';
import { p } from '../school/text.ts';

export const part: Part = {
    // The first tool has to be in the school already, as it is looked up by name and then changed.
    // The second is added here, under a name with characters that HTML needs escaped.
    school(school) {
        Object.assign(school.activity('A tool from elsewhere'), {
            intro: p('A tide table of the harbour office. It knows you by your name in this school.'),
            settings: { grade: 10, showdescriptionlaunch: true },
        });
        school
            .course('SHORE')
            .in('Looking after it')
            .add('lti', 'Tide table “Nordsee” <&> more', { settings: { grade: 10 } });
    },
};

/**
 * A tool without the setting, like the second one above, gets false rather than a missing field.
 */
export const mod_lti_get_ltis_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    ltis: activitiesOf(call, 'lti', courseids).map((module) => ({
        ...activityRecord(call, module),
        showdescriptionlaunch: !!module.settings['showdescriptionlaunch'],
        showtitlelaunch: false,
        icon: '',
        // Sites leave it out where a tool has none.
        ...(module.settings['secureicon'] ? { secureicon: String(module.settings['secureicon']) } : {}),
    })),
    warnings: [],
}));

export const mod_lti_get_tool_launch_data = fn({ toolid: int }, (call, { toolid }) => {
    const module = call.instance('lti', toolid);
    const { site, user, url } = call;
    const course = site.courses.get(module.course)!;
    const endpoint = `${url}/tide-table/launch.php`;
    const parameters = sign(endpoint, {
        lti_message_type: 'basic-lti-launch-request',
        lti_version: 'LTI-1p0',
        resource_link_id: String(toolid),
        resource_link_title: module.name,
        context_id: String(course.id),
        context_title: course.fullname,
        user_id: String(user.id),
        roles: site.teaches(user, course.id) ? 'Instructor' : 'Learner',
        lis_person_name_full: fullName(user),
        lis_person_contact_email_primary: user.email,
        launch_presentation_locale: user.lang,
        ext_lms: 'tidewater',
    });

    // The button's text is added after sign has run, so it is not among the values handed to sign.
    // A parameter that needs signing belongs in the object above.
    return {
        endpoint,
        parameters: [
            ...Object.entries(parameters).map(([name, value]) => ({ name, value })),
            { name: 'ext_submit', value: 'Press to launch this activity' },
        ],
        warnings: [],
    };
});

export const mod_lti_view_lti = fn({ ltiid: int }, (call, { ltiid }) => viewActivity(call, 'lti', ltiid));
