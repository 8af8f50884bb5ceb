import type { SiteState } from '../state.ts';
import { CourseBuilder } from './build.ts';
import { portrait } from './media.ts';
import { addPerson } from './people.ts';

/** Fills a new site with a small school. */
export function seedSchool(site: SiteState): void {
    site.config.set('sitename', 'Tidewater School');
    site.categories.set(1, { id: 1, name: 'Sciences', description: '', parent: 0 });
    addPerson(site, 1, 'guest', 'Guest User', { confirmed: false });
    const student = addPerson(site, 2, 'student', 'Amara Okafor');
    const teacher = addPerson(site, 3, 'teacher', 'Jonas Lindqvist');

    new CourseBuilder(site, 1, 'Tidewater', 'Tidewater School', { format: 'site', category: 0, enrolment: [] })
        .in('')
        .add('forum', 'School news')
        .in('Welcome');
    new CourseBuilder(site, 2, 'SHORE', 'Life on the shore')
        .in('General')
        .add('page', 'How this course works', { content: '<p>Read, look, try.</p>' })
        .in('Between the tides')
        .add('label', 'Start here', { intro: '<h4>Start here</h4>', showIntro: true })
        .add('page', 'Why there are tides', {
            content: '<p>The moon pulls at the sea.</p><p><img src="@@PLUGINFILE@@/moon.svg" alt="The moon"></p>',
            files: [
                {
                    name: 'moon.svg',
                    mimetype: 'image/svg+xml',
                    content: Buffer.concat([portrait('Moon', 3), Buffer.alloc(900, 32)]),
                },
            ],
        });
    new CourseBuilder(site, 3, 'MATH9', 'Functions and change', { format: 'weeks' })
        .in('General')
        .in('')
        .add('page', 'Straight lines', { content: '<p>\\(y = mx + c\\)</p>' });

    for (const course of [2, 3]) {
        site.enrol(student.id, course);
        site.enrol(teacher.id, course, 'teacher');
    }
}
