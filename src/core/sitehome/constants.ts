/** What a site can put on its front page, by the numbers in which it says so. The numbers missing here are no longer used. */
export const frontPageItems: Record<number, string> = {
    0: 'news',
    2: 'categories',
    4: 'categories',
    5: 'enrolled-course-list',
    6: 'all-course-list',
    7: 'course-search',
};
