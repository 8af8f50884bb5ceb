/**
 * Recognises one of the standard pages of an activity type.
 *
 * @param fileName Without its ending.
 * @param idParams Names of the parameters that may say which activity or course it is.
 */
export function modulePagePattern(modName: string, fileName: string, ...idParams: string[]): RegExp {
    return new RegExp(`/mod/${modName}/${fileName}\\.php.*([?&](${idParams.join('|')})=\\d+)`);
}

/** The course that a link is about, as far as it says. */
export function courseIdOf(params: Record<string, string>, courseId?: number): number | undefined {
    return courseId || Number(params['courseid'] || params['cid']) || undefined;
}
