import { fetchOnce } from '@singletons/fetch-once';

/**
 * What shows most types of questions. Browsers take their time for each `import`, also of what they have: the screen would be drawn
 * without questions meanwhile.
 */
export const loadUsualComponents = fetchOnce(() => import('../components/usual'));
