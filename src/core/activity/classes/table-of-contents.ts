import { CoreCourseModuleContent } from '@core/course/providers/records';

/** An entry of the table of contents that a site sends among the files of a book or package. */
export interface CoreCourseTocNode {
    title: string;
    href: string;
    level: number | string;
    hidden?: number | string;
    subitems?: CoreCourseTocNode[];
}

/** A line of a table of contents. */
export interface CoreCourseContentsEntry {
    id: string;
    title: string;
    /** Stands before the title, such as "2.1." or a bullet. */
    mark?: string;
    /** How many entries it stands below. */
    depth?: number;
    /** Whether learners do not see it. */
    isHidden?: boolean;
}

/** Reads the table of contents: the text of the one entry that is no file. Empty if there is none, or it is spoilt. */
export function readToc(contents: CoreCourseModuleContent[] = []): CoreCourseTocNode[] {
    try {
        const nodes: unknown = JSON.parse(contents.find(({ type }) => type === 'content')?.content ?? '[]');

        return Array.isArray(nodes) ? (nodes as CoreCourseTocNode[]) : [];
    } catch {
        return [];
    }
}
