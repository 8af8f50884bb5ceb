import { CoreQuestionComponent } from './question/question';

/** What templates of sites may show of questions. */
export const CoreQuestionComponentsModule = [CoreQuestionComponent] as const;
