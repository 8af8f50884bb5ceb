import { inject, Service } from '@angular/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreStoreHealth } from '@core/platform/providers/store-health';
import { DeviceDatabases } from '@device/databases';
import type { NavController, NavPage } from '@navigation/nav-controller';
import type { CoreScreen } from '@navigation/screen';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModQuizAccessRuleDelegate } from '../../providers/access-rules-delegate';
import { AddonModQuizProvider } from '../../providers/quiz';
import { AddonModQuizHelperProvider, AddonModQuizPreflight } from '../../providers/quiz-helper';
import { AddonModQuizSyncProvider } from '../../providers/quiz-sync';
import type {
    AddonModQuizAttemptAccessInformation,
    AddonModQuizAttemptPage,
    AddonModQuizAttemptWSData,
    AddonModQuizPlay,
    AddonModQuizQuizWSData,
} from '../../providers/records';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { awaitStorage } from './kept-answers';

const { JustRead } = CoreSitesReadingStrategy;

/** An attempt that can be gone on with. */
export interface AddonModQuizOpened {
    play: AddonModQuizPlay;
    rules: string[];
    /** The page to go on with, if it was read already. */
    page?: AddonModQuizAttemptPage;
    /** On its way: what the site says of the attempt beside its questions. */
    access: Promise<AddonModQuizAttemptAccessInformation>;
}

/** Where an attempt is answered. */
interface Place {
    nav: NavController;
    page: NavPage;
    /** Has the page go, with all that it has. */
    giveUp(): void;
}

/** Finds the attempt that the user goes on with, or starts one, once the rules of the quiz have what they want to know. */
@Service()
export class AddonModQuizAttemptOpener {
    private readonly clock = inject(CoreSiteClockProvider);
    private readonly databases = inject(DeviceDatabases);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly health = inject(CoreStoreHealth);
    private readonly helper = inject(AddonModQuizHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly rules = inject(AddonModQuizAccessRuleDelegate);
    private readonly sync = inject(AddonModQuizSyncProvider);
    private readonly utils = inject(CoreUtilsProvider);
    /** By account and attempt. */
    private readonly places = new Map<string, Place>();
    /** Tells the app in other tabs of the browser which attempt is answered here from now on. */
    private readonly channel = new BroadcastChannel('quenlark-attempts');

    constructor() {
        this.channel.onmessage = ({ data }: MessageEvent<string>) => this.places.get(data)?.giveUp();
    }

    /**
     * Has an attempt be answered in one place: what a page in another tab still shows would take the place of newer answers. So that page
     * goes, and leaves to the device what the site has not got. Fails as cancelled for those who did not wait for the new one: they may
     * write on there.
     *
     * @return Whether there was another place.
     */
    async settle({ attempt, offline, siteId }: AddonModQuizPlay, place: Place, screen: CoreScreen): Promise<boolean> {
        const key = `${siteId}#${attempt.id}`;
        const before = this.places.get(key);
        // Offline, each page of the app takes up what there is when people come back to it.
        const other = offline || before?.page === place.page ? undefined : before;
        if (other && !screen.isOnScreen()) {
            throw new CoreCanceledError();
        }
        screen.hold(() => {
            this.places.set(key, place);

            return { end: () => void (this.places.get(key) === place && this.places.delete(key)) };
        });
        await (other && awaitStorage(other.nav.remove(other.page)));
        if (this.health.isKept()) {
            // A tab that another one has taken the data from is not where people are. Where each has its own, they are like two devices.
            await this.databases.keepDuring(async () => this.channel.postMessage(key));
        }

        return !!other;
    }

    /** @param isContinuing Whether the user only wants to go on with an attempt, and not to begin one. */
    async open(
        quiz: AddonModQuizQuizWSData,
        siteId: string,
        screen: CoreScreen,
        isContinuing = false,
    ): Promise<AddonModQuizOpened> {
        const offline = this.quizzes.isQuizOffline(quiz) || (await this.quizzes.isLastAttemptOfflineUnfinished(quiz, siteId));
        const options = this.getOptions({ quiz, offline, siteId });
        // Its times may have been changed, and the user is about to agree to them.
        const current = offline || (await this.hasQuestions(quiz, siteId)) ? options : { ...options, readingStrategy: JustRead };
        const [accessInfo, attempts, syncTime, latest] = await Promise.all([
            this.quizzes.getQuizAccessInformation(quiz.id, current),
            this.quizzes.getUserAttempts(quiz.id, current),
            this.sync.getSyncTime(quiz.id, siteId),
            this.quizzes.getQuizById(quiz.course, quiz.id, current),
            this.clock.recall(siteId),
        ]);
        Object.assign(quiz, latest);
        if (offline) {
            // Online, who goes on takes the hand-in back.
            await this.quizzes.loadFinishedOfflineData(attempts, siteId);
        }
        const last = attempts.at(-1);
        if (last) {
            Object.assign(quiz, { syncTime, syncTimeReadable: this.sync.getReadableTimeFromTimestamp(syncTime) });
        }
        if (screen.isGone) {
            // Nobody is there any more to be asked.
            throw new CoreCanceledError();
        }

        const getAccess = ({ id }: AddonModQuizAttemptWSData) => this.quizzes.getAttemptAccessInformation(quiz.id, id, options);
        const openAttempt = this.quizzes.getOpenAttempt(attempts);
        if (isContinuing && !openAttempt) {
            // It was handed in on another device. The next one may be the last, or count instead.
            this.dom.showToast('addon.mod_quiz.warningattemptfinished', true);
            throw new CoreCanceledError();
        }
        // Asked together with the page that proves the rules, so that the questions wait for one answer and not for two.
        const earlyAccess = openAttempt && getAccess(openAttempt);
        earlyAccess?.catch(() => undefined);

        const preflight: AddonModQuizPreflight = {
            quiz,
            accessInfo,
            preflightData: {},
            attempt: openAttempt,
            offline,
            title: 'addon.mod_quiz.startattempt',
            siteId,
            isLeft: () => screen.isGone,
        };
        const attempt = await this.helper.getAndCheckPreflightData(preflight).catch(async (error) => {
            // What was read seconds ago may be why.
            await this.quizzes.invalidateWithAttempt(quiz.id, quiz.course, 0, siteId);
            throw error;
        });

        return {
            play: { quiz, attempt, preflightData: preflight.preflightData, offline, siteId },
            rules: accessInfo.activerulenames,
            page: preflight.page,
            access: earlyAccess ?? getAccess(attempt),
        };
    }

    /**
     * Asks anew what the rules want to know of an attempt under way, if that has changed, such as the password. Gives whether it had.
     * Fails as cancelled when the user does not say it.
     */
    async renew({ attempt, preflightData, quiz, siteId }: AddonModQuizPlay, screen: CoreScreen): Promise<boolean> {
        const options = this.getOptions({ quiz, offline: false, siteId });
        const [accessInfo, attempts] = await Promise.all([
            this.quizzes.getQuizAccessInformation(quiz.id, options),
            this.quizzes.getUserAttempts(quiz.id, options),
        ]);
        if (this.quizzes.getOpenAttempt(attempts)?.id !== attempt.id) {
            return false;
        }
        const title = 'addon.mod_quiz.continueattemptquiz';
        // Until the site takes something else, the attempt goes on with what it took before: the refusal may pass.
        const said = { ...preflightData };
        const preflight = { quiz, accessInfo, preflightData: said, attempt, title, siteId, isLeft: () => screen.isGone };
        try {
            await this.helper.validatePreflightData(preflight);

            return false;
        } catch (error) {
            if (!this.utils.isWebServiceError(error)) {
                throw error;
            }
        }
        await this.helper.getAndCheckPreflightData(preflight);
        Object.assign(preflightData, said);

        return true;
    }

    /** Whether its rules, as far as they are known, ask something before an attempt, such as for a password. */
    private async hasQuestions(quiz: AddonModQuizQuizWSData, siteId: string): Promise<boolean> {
        const stored = { cmId: quiz.coursemodule, readingStrategy: CoreSitesReadingStrategy.OnlyCache, siteId };
        const access = await this.quizzes.getQuizAccessInformation(quiz.id, stored).catch(() => undefined);

        return !access || this.rules.isPreflightCheckRequired(access.activerulenames, quiz, undefined, false, siteId);
    }

    /** Offline, answers are sought where they were downloaded to. Else an attempt may have changed with every answer. */
    getOptions({ quiz, offline, siteId }: Pick<AddonModQuizPlay, 'quiz' | 'offline' | 'siteId'>) {
        const readingStrategy = offline ? CoreSitesReadingStrategy.PreferCache : CoreSitesReadingStrategy.OnlyNetwork;

        return { cmId: quiz.coursemodule, readingStrategy, siteId };
    }
}
