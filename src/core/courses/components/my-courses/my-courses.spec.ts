import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesUserCourse } from '../../providers/records';
import { CoreCoursesMyCoursesComponent } from './my-courses';

it('the list of courses empties its filter when it is loaded anew, but keeps what one types meanwhile, and the newest list', async () => {
    TestBed.configureTestingModule({ providers: provideTesting() });
    TestBed.overrideComponent(CoreCoursesMyCoursesComponent, { set: { template: '', imports: [] } });
    const loads: PromiseWithResolvers<CoreCoursesUserCourse[]>[] = [];
    vi.spyOn(TestBed.inject(CoreCoursesProvider), 'getUserCourses').mockImplementation(() => {
        loads.push(Promise.withResolvers());

        return loads.at(-1)!.promise;
    });
    const list = TestBed.createComponent(CoreCoursesMyCoursesComponent).componentInstance;
    const courses = (...names: string[]) => names.map((fullname, id) => ({ id, fullname }));
    const shown = () => list.filteredCourses().map(({ fullname }) => fullname);

    const first = list.fetchCourses();
    list.filter.set('b');
    const second = list.fetchCourses();
    list.filter.set('c');
    loads[1].resolve(courses('a', 'b', 'c'));
    await second;
    loads[0].resolve(courses('a', 'b'));
    await first;
    expect(shown()).toEqual(['c']);

    const third = list.fetchCourses();
    loads[2].resolve(courses('a', 'b'));
    await third;
    expect(shown()).toEqual(['a', 'b']);
});
