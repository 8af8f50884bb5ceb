import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesUserCourse } from '../../providers/records';
import { CoreCoursesMyCoursesComponent } from './my-courses';

it('the list of courses keeps what one types to filter it while it is loaded anew', async () => {
    TestBed.configureTestingModule({ providers: provideTesting() });
    TestBed.overrideComponent(CoreCoursesMyCoursesComponent, { set: { template: '', imports: [] } });
    const courses = Promise.withResolvers<CoreCoursesUserCourse[]>();
    vi.spyOn(TestBed.inject(CoreCoursesProvider), 'getUserCourses').mockReturnValue(courses.promise);
    const list = TestBed.createComponent(CoreCoursesMyCoursesComponent).componentInstance;
    const loading = list.fetchCourses();
    list['filter'].text.set('b');
    courses.resolve(['a', 'b'].map((fullname, id) => ({ id, fullname })));
    await loading;

    expect(list.filteredCourses().map(({ fullname }) => fullname)).toEqual(['b']);
});
