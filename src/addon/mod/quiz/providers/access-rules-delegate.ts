import { Injector, Service, Type } from '@angular/core';

import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';

import type { AddonModQuizAttemptWSData, AddonModQuizPreflightData, AddonModQuizQuizWSData } from './records';

/**
 * What knows one rule that guards quizzes. An attempt is given if it is gone on with, and absent if a new one is to be started;
 * `prefetch` says that the quiz is being downloaded.
 */
export interface AddonModQuizAccessRuleHandler extends CoreDelegateHandler {
    /** "quizaccess_" and the rule's name on the site. */
    ruleName: string;

    /** Whether the user has to fill in the rule's form. */
    isPreflightCheckRequired(
        quiz: AddonModQuizQuizWSData,
        attempt?: AddonModQuizAttemptWSData,
        prefetch?: boolean,
        siteId?: string,
    ): boolean | Promise<boolean>;

    /** Adds what the site wants to know, and the user need not say. */
    getFixedPreflightData?(
        quiz: AddonModQuizQuizWSData,
        preflightData: AddonModQuizPreflightData,
        attempt?: AddonModQuizAttemptWSData,
        prefetch?: boolean,
        siteId?: string,
    ): void | Promise<void>;

    /** The form. It adds its controls to the `form` that it is given, under the names that the site knows. */
    getPreflightComponent?(injector: Injector): Type<unknown> | Promise<Type<unknown> | undefined> | undefined;

    notifyPreflightCheckPassed?: AddonModQuizPreflightNotice;
    notifyPreflightCheckFailed?: AddonModQuizPreflightNotice;

    /** @param endTime Like `timeNow` by the clock of the site, in seconds. */
    shouldShowTimeLeft?(attempt: AddonModQuizAttemptWSData, endTime: number, timeNow: number): boolean;
}

/** Tells a rule what the site said to the data. */
export type AddonModQuizPreflightNotice = (
    quiz: AddonModQuizQuizWSData,
    attempt: AddonModQuizAttemptWSData | undefined,
    preflightData: AddonModQuizPreflightData,
    prefetch?: boolean,
    siteId?: string,
) => void | Promise<void>;

type Notice = 'getFixedPreflightData' | 'notifyPreflightCheckPassed' | 'notifyPreflightCheckFailed';

/** Knows the rules that the app can follow. A rule that fails only loses its own say. */
@Service()
export class AddonModQuizAccessRuleDelegate extends CoreDelegate<AddonModQuizAccessRuleHandler> {
    protected override readonly handlerNameProperty = 'ruleName';

    constructor() {
        super('AddonModQuizAccessRulesDelegate');
    }

    isAccessRuleSupported(rule: string): boolean {
        return this.hasHandler(rule, true);
    }

    /** Whether any rule wants its form filled in. */
    async isPreflightCheckRequired(
        rules: readonly string[] | undefined,
        quiz: AddonModQuizQuizWSData,
        attempt?: AddonModQuizAttemptWSData,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<boolean> {
        const answers = await Promise.allSettled(
            (rules ?? []).map((rule) => this.isPreflightCheckRequiredForRule(rule, quiz, attempt, prefetch, siteId)),
        );

        return answers.some((answer) => answer.status === 'fulfilled' && answer.value);
    }

    async isPreflightCheckRequiredForRule(
        rule: string,
        quiz: AddonModQuizQuizWSData,
        attempt?: AddonModQuizAttemptWSData,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<boolean> {
        const params: [AddonModQuizQuizWSData, AddonModQuizAttemptWSData?, boolean?, string?] = [quiz, attempt, prefetch, siteId];

        // Answers are also sent while another account is on screen, or none.
        return !!(await this.executeFunction(rule, 'isPreflightCheckRequired', params));
    }

    async getPreflightComponent(rule: string, injector: Injector): Promise<Type<unknown> | undefined> {
        return this.executeFunctionOnEnabled(rule, 'getPreflightComponent', [injector]);
    }

    /** Has every rule add what the user need not say. */
    getFixedPreflightData(
        rules: readonly string[] | undefined,
        quiz: AddonModQuizQuizWSData,
        preflightData: AddonModQuizPreflightData,
        attempt?: AddonModQuizAttemptWSData,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        return this.callAll(rules, 'getFixedPreflightData', [quiz, preflightData, attempt, prefetch, siteId]);
    }

    notifyPreflightCheckPassed(
        rules: readonly string[] | undefined,
        ...notice: Parameters<AddonModQuizPreflightNotice>
    ): Promise<void> {
        return this.callAll(rules, 'notifyPreflightCheckPassed', notice);
    }

    notifyPreflightCheckFailed(
        rules: readonly string[] | undefined,
        ...notice: Parameters<AddonModQuizPreflightNotice>
    ): Promise<void> {
        return this.callAll(rules, 'notifyPreflightCheckFailed', notice);
    }

    shouldShowTimeLeft(
        rules: readonly string[] | undefined,
        attempt: AddonModQuizAttemptWSData,
        endTime: number,
        timeNow: number,
    ): boolean {
        return (rules ?? []).some((rule) =>
            this.executeFunctionOnEnabled(rule, 'shouldShowTimeLeft', [attempt, endTime, timeNow]),
        );
    }

    private async callAll<Name extends Notice>(
        rules: readonly string[] | undefined,
        name: Name,
        params: Parameters<NonNullable<AddonModQuizAccessRuleHandler[Name]>>,
    ): Promise<void> {
        const call = async (rule: string): Promise<void> => {
            const handler = this.getHandler(rule);
            await (handler?.[name] as ((...args: typeof params) => void | Promise<void>) | undefined)?.apply(handler, params);
        };
        await Promise.allSettled((rules ?? []).map(call));
    }
}
