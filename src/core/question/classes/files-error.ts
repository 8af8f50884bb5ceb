import { CoreError } from '@classes/error';

/** The device cannot keep a file of an answer. All else of it is ready to be stored. */
export class CoreQuestionFilesError extends CoreError {}
