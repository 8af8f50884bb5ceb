import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { CoreSitePluginsWait } from '@core/siteplugins/providers/plugin-wait';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncHeldError } from '@providers/sync/held-work';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModQuizAccessRuleDelegate } from './access-rules-delegate';
import { AddonModQuizProvider } from './quiz';
import { AddonModQuizHelperProvider } from './quiz-helper';
import type { AddonModQuizPlay, AddonModQuizPreflightData, AddonModQuizQuizWSData } from './records';

/** A rule of a quiz has to ask the user something first. */
export class AddonModQuizPreflightError extends CoreSyncHeldError {}

/** Gets past the rules of quizzes while nobody looks, with what they know and what the user told them before. */
@Service()
export class AddonModQuizAttemptRules {
    private readonly helper = inject(AddonModQuizHelperProvider);
    private readonly plugins = inject(CoreSitePluginsLoading);
    private readonly pluginWait = inject(CoreSitePluginsWait);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly rules = inject(AddonModQuizAccessRuleDelegate);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /** What the user told the rules, by account and attempt. */
    private readonly told = new Map<string, AddonModQuizPreflightData>();

    /**
     * Reads an attempt. Fails with an `AddonModQuizPreflightError` if the user has to be asked, since a changed password is no reason to
     * give answers up.
     */
    async read<T>(
        { attempt, quiz }: Pick<AddonModQuizPlay, 'attempt' | 'quiz'>,
        source: { siteId: string; readingStrategy: CoreSitesReadingStrategy },
        read: (preflightData: AddonModQuizPreflightData) => Promise<T>,
    ): Promise<{ answer: T; preflightData: AddonModQuizPreflightData }> {
        const { siteId } = source;
        const options = { cmId: quiz.coursemodule, ...source };
        const { activerulenames } = await this.quizzes.getQuizAccessInformation(quiz.id, options);
        const checkRules = async () => {
            if (await this.rules.isPreflightCheckRequired(activerulenames, quiz, attempt, true, siteId)) {
                throw new AddonModQuizPreflightError(this.translate.instant('addon.mod_quiz.warningpreflight'));
            }
        };
        const told = this.told.get(getKey(attempt.id, siteId));
        if (!told) {
            await checkRules();
        }
        const preflightData = { ...told };
        await this.rules.getFixedPreflightData(activerulenames, quiz, preflightData, attempt, true, siteId);
        try {
            return { answer: await read(preflightData), preflightData };
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                this.forget(attempt.id, siteId);
                await this.rules.notifyPreflightCheckFailed(activerulenames, quiz, attempt, preflightData, true, siteId);
                await checkRules();
                if (activerulenames.some((rule) => !this.rules.hasHandler(rule) && this.plugins.mayHave(rule, siteId))) {
                    // The site may miss what the rule's plug-in would add.
                    throw this.pluginWait.createError(siteId);
                }
            }
            throw error;
        }
    }

    /** Asks the user about the attempt that is open, for the next reading. */
    async ask(quiz: AddonModQuizQuizWSData, siteId: string): Promise<void> {
        const options = { cmId: quiz.coursemodule, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork, siteId };
        const [accessInfo, attempts] = await Promise.all([
            this.quizzes.getQuizAccessInformation(quiz.id, options),
            this.quizzes.getUserAttempts(quiz.id, options),
        ]);
        const attempt = this.quizzes.getOpenAttempt(attempts);
        if (attempt) {
            const preflightData: AddonModQuizPreflightData = {};
            const title = 'core.settings.synchronizenow';
            const preflight = { quiz, accessInfo, attempt, preflightData, prefetch: true, title, siteId };
            await this.helper.getAndCheckPreflightData(preflight);
            this.remember(attempt.id, siteId, preflightData);
        }
    }

    /** Notes what the user told the rules, for the next reading. */
    remember(attemptId: number, siteId: string, preflightData: AddonModQuizPreflightData): void {
        this.told.set(getKey(attemptId, siteId), preflightData);
    }

    forget(attemptId: number, siteId: string): void {
        this.told.delete(getKey(attemptId, siteId));
    }
}

const getKey = (attemptId: number, siteId: string) => `${siteId}#${attemptId}`;
