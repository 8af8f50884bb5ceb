import { CoreCourseContentsEntry, readToc } from '@core/activity/classes/table-of-contents';
import { CoreCourseModuleContent } from '@core/course/providers/records';
import type { CoreTagItem } from '@core/tag/providers/tag';

/** How a book marks its chapters; others are only indented. */
export const AddonModBookNumbering = { none: 0, numbers: 1, bullets: 2 } as const;

/** The files of a chapter. */
export interface AddonModBookChapterFiles {
    indexUrl?: string;
    /** When its text was changed last, in seconds. */
    timemodified?: number;
    /** The addresses of its other files, by the paths that its text names. */
    paths: Record<string, string>;
    tags: CoreTagItem[];
}

/** The chapters in reading order. Hidden ones use up their number. */
export function getChapters(
    contents?: CoreCourseModuleContent[],
    numbering: number = AddonModBookNumbering.numbers,
): CoreCourseContentsEntry[] {
    const depth = numbering === AddonModBookNumbering.none ? 0 : 1;
    const mark = (number: string) => {
        if (numbering === AddonModBookNumbering.numbers) {
            return number;
        }

        return numbering === AddonModBookNumbering.bullets ? '•' : '';
    };

    return readToc(contents).flatMap((chapter, index) => {
        const numbered = (node: typeof chapter, parent: string, place: number) => {
            const isHidden = !!parseInt(String(node.hidden), 10);
            const number = `${parent}${isHidden ? 'x' : place + 1}.`;

            return {
                number,
                entry: { id: node.href.replace('/index.html', ''), title: node.title, mark: mark(number), isHidden },
            };
        };
        const { number, entry } = numbered(chapter, '', index);
        const subchapters = (chapter.subitems ?? []).map((node, place) => ({
            ...numbered(node, number, place).entry,
            depth,
        }));

        return [entry, ...subchapters];
    });
}

/** The files of one chapter: they lie in the folder that its id names. */
export function getChapterFiles(contents: CoreCourseModuleContent[] = [], chapterId: string): AddonModBookChapterFiles {
    const files: AddonModBookChapterFiles = { paths: {}, tags: [] };
    const folder = `/${chapterId}/`;
    for (const { type, filename = '', filepath, fileurl = '', timemodified, tags = [] } of contents) {
        if (type !== 'file' || !filepath?.startsWith(folder)) {
            continue;
        }
        if (filename === 'index.html' && filepath === folder) {
            Object.assign(files, { indexUrl: fileurl, timemodified, tags });
            continue;
        }
        // Sites may name the chapter's folder for files further down: their address tells where they are.
        const inAddress = filepath === folder ? fileurl.split(/[?#]/)[0].split(`mod_book/chapter${folder}`)[1] : '';
        files.paths[decode(inAddress || filepath.slice(folder.length) + filename)] = fileurl;
    }

    return files;
}

function decode(path: string): string {
    try {
        return decodeURIComponent(path);
    } catch {
        return path;
    }
}
