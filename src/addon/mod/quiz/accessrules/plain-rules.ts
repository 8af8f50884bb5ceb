import { Service } from '@angular/core';

import type { AddonModQuizAccessRuleHandler } from '../providers/access-rules-delegate';
import { AddonModQuizWords } from '../providers/quiz-words';
import type { AddonModQuizAttemptWSData } from '../providers/records';

// Rules that the site applies by itself. The app only has to know them, so that their quizzes count as supported.

abstract class PlainRule implements AddonModQuizAccessRuleHandler {
    abstract readonly name: string;
    abstract readonly ruleName: string;

    isEnabled(): boolean {
        return true;
    }

    isPreflightCheckRequired(): boolean {
        return false;
    }
}

@Service()
export class AddonModQuizAccessDelayBetweenAttemptsHandler extends PlainRule {
    readonly name = 'AddonModQuizAccessDelayBetweenAttempts';
    readonly ruleName = 'quizaccess_delaybetweenattempts';
}

@Service()
export class AddonModQuizAccessIpAddressHandler extends PlainRule {
    readonly name = 'AddonModQuizAccessIpAddress';
    readonly ruleName = 'quizaccess_ipaddress';
}

@Service()
export class AddonModQuizAccessNumAttemptsHandler extends PlainRule {
    readonly name = 'AddonModQuizAccessNumAttempts';
    readonly ruleName = 'quizaccess_numattempts';
}

@Service()
export class AddonModQuizAccessOpenCloseDateHandler extends PlainRule {
    readonly name = 'AddonModQuizAccessOpenCloseDate';
    readonly ruleName = 'quizaccess_openclosedate';

    /** Only when the end is near. */
    shouldShowTimeLeft({ preview }: AddonModQuizAttemptWSData, endTime: number, timeNow: number): boolean {
        return !(preview && timeNow > endTime) && timeNow > endTime - AddonModQuizWords.QUIZ_SHOW_TIME_BEFORE_DEADLINE;
    }
}

@Service()
export class AddonModQuizAccessSafeBrowserHandler extends PlainRule {
    readonly name = 'AddonModQuizAccessSafeBrowser';
    readonly ruleName = 'quizaccess_safebrowser';
}

@Service()
export class AddonModQuizAccessSecureWindowHandler extends PlainRule {
    readonly name = 'AddonModQuizAccessSecureWindow';
    readonly ruleName = 'quizaccess_securewindow';
}
