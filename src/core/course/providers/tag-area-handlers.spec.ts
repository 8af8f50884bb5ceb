import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';
import { TestStack, TestStackModule } from '@testing/stack';

import { CoreCourseTagAreaComponent } from '../components/tag-area/tag-area';
import { CoreCourseOpening } from '../opening/opening';
import { CoreCourseModulesTagAreaHandler } from './modules-tag-area-handler';
import { CoreCourseTagAreaHandler } from './tag-area-handler';

describe('Tag areas of courses', () => {
    beforeEach(() => TestBed.configureTestingModule({ providers: [provideTesting()] }));

    it('finds the courses that a site lists, and leaves out boxes without an id or a link', () => {
        const box = (id: string, name: string) =>
            `<div class="coursebox" ${id}><h3 class="coursename">${name}</h3><div class="coursecat">In <a href="#">Science</a></div></div>`;
        const items = TestBed.inject(CoreCourseTagAreaHandler).parseContent(
            [
                box('data-courseid="12b"', '<a href="#">Fish &amp; chips</a>'),
                box('data-courseid="0"', '<a href="#">Nothing</a>'),
                box('', '<a href="#">Nothing</a>'),
                box('data-courseid="13"', 'No link'),
                '<div class="coursebox" data-courseid="14"><p class="coursename"><a href="#">Alone</a></p></div>',
            ].join(''),
        );

        expect(items).toEqual([
            { courseId: 12, courseName: 'Fish & chips', categoryName: 'Science' },
            { courseId: 14, courseName: 'Alone', categoryName: null },
        ]);
    });

    it.each([
        ['into the course', true, 1, []],
        ['to its way in', false, 0, ['CoreCoursesCoursePreviewPage']],
    ])('leads %s when being enrolled is %s', async (_, enrolled, opened, pages) => {
        TestBed.configureTestingModule({ imports: [TestStackModule] });
        const helper = TestBed.inject(CoreCourseOpening);
        vi.spyOn(helper, 'getCourse').mockResolvedValue({ enrolled, course: { id: 7 } });
        const openCourse = vi.spyOn(helper, 'openCourse').mockResolvedValue();
        await TestBed.createComponent(CoreCourseTagAreaComponent).componentInstance.openCourse(7);
        expect(openCourse).toHaveBeenCalledTimes(opened);
        expect(TestBed.inject(TestStack).names).toEqual(pages);
    });

    it('finds the activities in a feed, with their lines and pictures', () => {
        const items = TestBed.inject(CoreCourseModulesTagAreaHandler).parseContent(`
            <ul class="tag_feed">
                <li class="media">
                    <div class="itemimage"><img class="userpicture" src="a.png"></div>
                    <div class="media-body">
                        <div class="media-heading"><a href="https://x/mod?id=1"> Tides </a></div>
                        <div>By the sea<br><b>with</b> boots<br> </div>
                    </div>
                </li>
                <li class="media"><div class="media-body"><div class="media-heading">No link</div></div></li>
                <li class="d-flex">
                    <div class="flex-shrink-0"><a href="https://x/mod?id=2"><img src="b.png"></a></div>
                    <div class="flex-grow-1"><div><a href="https://x/mod?id=2">Crabs</a></div><div>By the sea</div></div>
                </li>
            </ul>`);

        expect(items).toEqual([
            { heading: 'Tides', url: 'https://x/mod?id=1', details: ['By the sea', 'with boots'], avatarUrl: 'a.png' },
            { heading: 'Crabs', url: 'https://x/mod?id=2', details: ['By the sea'], iconUrl: 'b.png' },
        ]);
    });
});
