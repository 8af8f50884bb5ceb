import type { CoreTextUtilsProvider } from '@providers/utils/text';

/** Whether there is nothing to see in a text, such as in one empty paragraph. */
export function isBlankHtml(html: string, textUtils: CoreTextUtilsProvider): boolean {
    return !textUtils.countWords(html) && !/<(img|video|audio|iframe|object|math|svg)\b/i.test(html);
}
