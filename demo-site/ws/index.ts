import type { WsFunction } from '../functions.ts';
import * as authEmail from './auth_email.ts';
import * as coreAuth from './core_auth.ts';
import * as coreBlock from './core_block.ts';
import * as coreBlog from './core_blog.ts';
import * as coreCalendar from './core_calendar.ts';
import * as coreCompletion from './core_completion.ts';
import * as coreCourse from './core_course.ts';
import * as coreEnrol from './core_enrol.ts';
import * as coreFiles from './core_files.ts';
import * as coreFilters from './core_filters.ts';
import * as coreGroup from './core_group.ts';
import * as coreMessage from './core_message.ts';
import * as coreUser from './core_user.ts';
import * as coreWebservice from './core_webservice.ts';
import * as enrolGuest from './enrol_guest.ts';
import * as enrolSelf from './enrol_self.ts';
import * as messageAirnotifier from './message_airnotifier.ts';
import * as messagePopup from './message_popup.ts';
import * as modAssign from './mod_assign.ts';
import * as modFeedback from './mod_feedback.ts';
import * as modFolder from './mod_folder.ts';
import * as modForum from './mod_forum.ts';
import * as modH5pactivity from './mod_h5pactivity.ts';
import * as modLabel from './mod_label.ts';
import * as modLesson from './mod_lesson.ts';
import * as modLti from './mod_lti.ts';
import * as modPage from './mod_page.ts';
import * as modResource from './mod_resource.ts';
import * as modScorm from './mod_scorm.ts';
import * as modUrl from './mod_url.ts';
import * as toolMobile from './tool_mobile.ts';

/** All web-service functions, by name. A function is added by exporting it from the file of its component. */
export const functions: Record<string, WsFunction> = {
    ...authEmail,
    ...coreAuth,
    ...coreBlock,
    ...coreBlog,
    ...coreCalendar,
    ...coreCompletion,
    ...coreCourse,
    ...coreEnrol,
    ...coreFiles,
    ...coreFilters,
    ...coreGroup,
    ...coreMessage,
    ...coreUser,
    ...coreWebservice,
    ...enrolGuest,
    ...enrolSelf,
    ...messageAirnotifier,
    ...messagePopup,
    ...modAssign,
    ...modFeedback,
    ...modFolder,
    ...modForum,
    ...modH5pactivity,
    ...modLabel,
    ...modLesson,
    ...modLti,
    ...modPage,
    ...modResource,
    ...modScorm,
    ...modUrl,
    ...toolMobile,
};
