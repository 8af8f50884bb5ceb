import type { WsFunction } from '../functions.ts';
import * as coreCourse from './core_course.ts';
import * as coreEnrol from './core_enrol.ts';
import * as coreWebservice from './core_webservice.ts';
import * as toolMobile from './tool_mobile.ts';

/** All web-service functions, by name. A function is added by exporting it from the file of its component. */
export const functions: Record<string, WsFunction> = {
    ...coreCourse,
    ...coreEnrol,
    ...coreWebservice,
    ...toolMobile,
};
