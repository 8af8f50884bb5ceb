import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { filter, firstValueFrom, merge, tap, timer } from 'rxjs';

import { DeviceAppWindow } from '@device/app-window';
import { DeviceNetwork } from '@device/network';
import { CoreSiteClock } from '@providers/site-clock';
import { AsyncVariable } from '@singletons/async-context';

import type { CoreSite } from '../site';
import { CoreConstants } from '@singletons/constants';
import { CoreAppProvider } from '../app';
import { CoreSites } from '@providers/sites';
import { CoreEventsProvider } from '../events';
import { CoreLoggerProvider } from '../logger';
import { CoreDomUtils } from '../utils/dom';
import { promiseWorks, timeoutPromise } from '../utils/promises';
import { CoreTextUtils } from '../utils/text';
import { CoreUtils } from '../utils/utils';
import { CoreWSError, CoreWSProvider } from '../ws';

import { CoreSiteAnswer } from './answer';
import { getPlainKey } from './cache-keys';
import { CoreSiteRequestPreSets } from './records';
import { CoreSiteGuards } from './guards';
import { CoreSiteReader } from './reader';
import { CoreSiteQueuedRequest, CoreSiteRequestQueue, CoreSiteSession } from './request-queue';
import { CoreSiteAnswerAge, CoreSiteCacheRequest, getCacheId } from './response-cache';
import { CoreSiteSessionErrors, isTokenError } from './session-errors';
import { CoreSiteSilence } from './silence';

/** Fails once nobody wants to wait for a silent site any more: somebody is about to change what it was asked for. */
export const patienceEnd = new AsyncVariable<Promise<never>>();

/** For work that nobody watches, such as a download: gives what its requests wait for, so that others come first, if anything. */
export const givesWay = new AsyncVariable<() => Promise<unknown> | undefined>();

const BATCH_FUNCTION = 'tool_mobile_call_external_functions';

/** A site whose database knows only short characters answers these to longer ones. */
const DATABASE_ERRORS = ['dmlwriteexception', 'dmlreadexception'];

/**
 * For how many milliseconds more a site may be silent before people see what they know to be outdated: they have refreshed the screen,
 * or changed something themselves.
 */
const REFRESH_PATIENCE = 7500;
/** How soon after something was made old, in milliseconds, it is read again by a refresh, and not for a screen that opens later. */
const REFRESH_TIME = 2000;
/**
 * How soon the same call may be announced to have a new answer again, in milliseconds: some answers are never the same twice. Sooner
 * where people have asked for it.
 */
const ANNOUNCEMENT_PAUSE = 60000;
const REFRESH_ANNOUNCEMENT_PAUSE = 10000;
/** After how long what people wanted anew and did not get is asked for again, in milliseconds. Each further time that takes twice as long. */
const MISSED_PAUSE = 5000;

/** A call with all that its way to the site and back needs. */
interface PreparedRequest extends CoreSiteQueuedRequest, CoreSiteCacheRequest {
    /** As the caller gave them, with the settings added. */
    originalData: object;
    startTime: number;
    /** For a screen that takes over what is stored: how old that may be, in milliseconds, as long as nothing has made it so. */
    takenOver?: number;
}

/** A call on its way, which equal ones join. */
interface OngoingRequest {
    cacheId: string;
    startTime: number;
    answer: Promise<CoreSiteAnswer>;
    preSets: CoreSiteRequestPreSets;
    isShared: boolean;
    /** Whether only a screen that shows an older answer wants it: for others, that one may still do. */
    isQuiet: boolean;
    /** Whether it asks anew for what was made old a moment ago. */
    isRefresh: boolean;
    /** What has happened to the stored answer meanwhile. */
    age: CoreSiteAnswerAge;
    /** Whether the site said no, or wants something of the user first, such as a login: people would be told so again and again. */
    isRefused?: boolean;
    /** Completes once its answer is stored, if it is to be. */
    saved?: Promise<void>;
}

/** Whether what comes of a call on its way is as good for another: as fresh, as surely there, kept for later, and checked. */
function isGoodFor(running: CoreSiteRequestPreSets, wanted: CoreSiteRequestPreSets): boolean {
    return (
        (!running.omitExpires || !!wanted.omitExpires) &&
        (running.emergencyCache !== false || wanted.emergencyCache === false) &&
        (!!running.saveToCache || !wanted.saveToCache) &&
        (running.shape !== undefined || wanted.shape === undefined) &&
        !running.standIn === !wanted.standIn
    );
}

/** Answers the calls of an account: from what the site said before, or by asking it. */
export class CoreSiteRequests {
    /** Whether the site cannot store long characters, so that they are left out. */
    cleanUnicode = false;

    private readonly app = inject(CoreAppProvider);
    private readonly guards = inject(CoreSiteGuards);
    private readonly ws = inject(CoreWSProvider);
    private readonly wasReloaded = inject(DeviceAppWindow).wasReloaded;
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSite');
    private readonly silence = inject(CoreSiteSilence);
    private readonly translate = inject(TranslateService);
    private readonly events = inject(CoreEventsProvider);
    private readonly sessionErrors = new CoreSiteSessionErrors(this.events);
    private readonly ongoing = new Set<OngoingRequest>();
    /** When calls were announced to have a new answer, by their cache ids. */
    private readonly announced = new Map<string, number>();
    /** Which cache keys were made old a moment ago, when, and whether by a change that was entered into what is stored. */
    private forgotten: { isMeant: (cacheKey: string) => boolean; time: number; isEntered: boolean }[] = [];
    /** Calls that people wanted a new answer to, and that got none yet, by their cache ids. */
    private readonly missed = new Map<string, { pause: number; revivalPause: number; isAwaited: boolean }>();
    private readonly network = inject(DeviceNetwork);
    private readonly queue: CoreSiteRequestQueue;
    /** What changes something is waited for longer than those who read wait, so it goes apart. */
    private readonly changeQueue: CoreSiteRequestQueue;
    /** Who is told before a request leaves that changes something. */
    private readonly changeListeners = new Set<() => Promise<void>>();

    constructor(
        private readonly site: CoreSite,
        queueOptions: { delay: number; limit: number; alwaysBatch: boolean },
    ) {
        const options = { ...queueOptions, getSession: () => this.getSession() };
        this.queue = new CoreSiteRequestQueue(this.ws, options);
        this.changeQueue = new CoreSiteRequestQueue(this.ws, options);
    }

    async request<T>(method: string, data: object, givenPreSets: CoreSiteRequestPreSets): Promise<T> {
        const turn = givesWay.get()?.();
        if (turn) {
            await turn;
        }
        const isOfflineDisabled = this.site.isOfflineDisabled();
        if (isOfflineDisabled && !this.app.isOnline()) {
            throw this.ws.notReached('core.errorofflinedisabled');
        }
        const obstacle = givenPreSets.forceOffline ? undefined : this.guards.getObstacle(method, data, this.site.id);
        const reason = obstacle && (await obstacle);
        if (reason && (givenPreSets.isChange || givenPreSets.emergencyCache === false)) {
            throw this.ws.notReached(reason);
        }
        const noCache = { getFromCache: false, saveToCache: false, emergencyCache: false };
        const request = this.prepare(this.findMethod(method), data, {
            ...givenPreSets,
            ...(isOfflineDisabled && noCache),
            ...(reason && { getFromCache: true, omitExpires: true, forceOffline: true }),
        });
        // What changes something is meant each time.
        const reading = givenPreSets.isChange ? undefined : CoreSiteReader.getReading();
        if (reading?.isTakingOver && reading.reader.hasAsked(request.cacheId)) {
            const known = reading.reader.recall(request.cacheId);
            if (known) {
                return (await known).copy<T>(true, request.preSets.shape);
            }
            request.takenOver = reading.reader.getLifetime(method);
            request.preSets = { ...request.preSets, getFromCache: true, omitExpires: true };
        }
        const { preSets } = request;

        // Whoever wants only what is stored does not wait for the site.
        const running = preSets.getFromCache && !preSets.forceOffline ? this.findOngoing(request) : undefined;
        if (running && isGoodFor(running.preSets, preSets)) {
            running.isShared = true;
            reading?.reader.note(request.cacheId, { ...preSets, method });

            return this.waitFor<T>(running, request);
        }

        const started = this.start(request);
        const isUnstored = !!reading && !preSets.saveToCache;
        started.isShared ||= isUnstored;
        reading?.reader.note(request.cacheId, { ...preSets, method }, isUnstored ? started.answer : undefined);

        return this.waitFor<T>(started, request);
    }

    /** See `CoreSite.watchChanges`. */
    async watchChanges<T>(listener: () => Promise<void>, work: () => Promise<T>): Promise<T> {
        this.changeListeners.add(listener);
        try {
            return await work();
        } finally {
            this.changeListeners.delete(listener);
        }
    }

    /** Lets nobody join a call whose answer may be old when it comes, nor take that answer for a fresh one. */
    forget(isMeant: (cacheKey: string) => boolean, age: Exclude<CoreSiteAnswerAge, 'current'> = 'invalidated'): void {
        this.forgotten = [...this.getForgotten(), { isMeant, time: performance.now(), isEntered: age === 'overtaken' }];
        for (const ongoing of this.ongoing) {
            if (ongoing.age !== 'overtaken' && isMeant(getPlainKey(ongoing.preSets.cacheKey ?? ''))) {
                ongoing.age = age;
            }
        }
    }

    /**
     * Whether people would miss something in the stored answer: they have asked for a new one, or changed what it tells. A change that
     * was entered is there wherever it shows. What is made old along with it tells nothing of it, so a silent site need not keep
     * anybody waiting.
     */
    private isRefresh(cacheKey: string): boolean {
        const forgotten = this.getForgotten();

        return forgotten.some(({ isMeant }) => isMeant(getPlainKey(cacheKey))) && !forgotten.some(({ isEntered }) => isEntered);
    }

    private getForgotten() {
        return this.forgotten.filter(({ time }) => performance.now() - time < REFRESH_TIME);
    }

    /** The latest of equal calls, if its answer will not be old when it comes. */
    private findOngoing({ cacheId, takenOver }: PreparedRequest): OngoingRequest | undefined {
        const latest = [...this.ongoing].findLast(
            (ongoing) =>
                ongoing.cacheId === cacheId && ongoing.age === 'current' && (!ongoing.isQuiet || takenOver !== undefined),
        );
        if (latest && this.silence.hasLost(this.site.getURL(), latest.startTime)) {
            // Should its answer come all the same, it must not take the place of a newer one.
            latest.age = 'invalidated';

            return undefined;
        }

        return latest;
    }

    /** Gives the answer or, when the site is silent, an older one. Then the call goes on, and what comes of it is stored. */
    private async waitFor<T>(ongoing: OngoingRequest, request: PreparedRequest): Promise<T> {
        const { siteUrl } = request.wsPreSets;
        const wasSilent = this.silence.isSilent(siteUrl);
        let older = this.silence.isSilentStill(siteUrl, ongoing.startTime) ? await this.findOlder(request) : undefined;
        if (!older && (await this.silence.outlasts(siteUrl, ongoing.answer))) {
            older = await this.findOlder(request);
            if (!older && request.preSets.patient === false) {
                throw this.ws.notReached('core.serverconnection');
            }
            const isWorthWaiting = older?.isOutdated && !wasSilent && ongoing.isRefresh;
            if (isWorthWaiting && (await promiseWorks(timeoutPromise(ongoing.answer, REFRESH_PATIENCE)))) {
                older = undefined;
            }
        }

        if (!older) {
            // What changes something may have arrived.
            await (request.preSets.isChange || Promise.race([ongoing.answer, patienceEnd.get()]));

            return (await ongoing.answer).copy<T>(ongoing.isShared, request.preSets.shape);
        }
        void this.announceLate(ongoing, older.toText(), older.storedAt);

        return this.check(older).copy<T>(false, request.preSets.shape);
    }

    /** Tells screens that show an older answer once there is another one, which they find stored or remember. */
    private async announceLate(ongoing: OngoingRequest, shown: string | undefined, storedAt: number | undefined): Promise<void> {
        const { answer, cacheId, isRefresh, preSets } = ongoing;
        const late = (await answer.catch(() => undefined))?.toText();
        await ongoing.saved;
        const pause = isRefresh ? REFRESH_ANNOUNCEMENT_PAUSE : ANNOUNCEMENT_PAUSE;
        // What is stored nowhere, its readers remember: taking it over never asks again.
        const isQuiet = !!preSets.saveToCache && performance.now() - (this.announced.get(cacheId) ?? -Infinity) < pause;
        if (late === undefined || late === shown || isQuiet) {
            return;
        }
        this.announced.set(cacheId, performance.now());
        this.tellScreens(ongoing, storedAt);
    }

    /** Has the screens that have made a call take over what is answered to it now. */
    private tellScreens({ cacheId, preSets }: OngoingRequest, storedAt?: number): void {
        const { cacheKey, component, componentId } = preSets;
        this.events.trigger(
            CoreEventsProvider.LATE_ANSWER,
            { cacheId, cacheKey, component, componentId, storedAt },
            this.site.id,
        );
    }

    /** The name under which the site offers a function. */
    private findMethod(method: string): string {
        if (!this.site.getInfo() || this.site.wsAvailable(method, false)) {
            return method;
        }
        if (!this.site.wsAvailable(method)) {
            this.logger.error(`WS function '${method}' is not available, even in compatibility mode.`);
            throw new CoreWSError({
                message: this.translate.instant('core.wsfunctionnotavailable'),
                errorcode: 'functionmissing',
            });
        }
        this.logger.info(`Using compatibility WS method '${CoreConstants.WS_PREFIX}${method}'`);

        return CoreConstants.WS_PREFIX + method;
    }

    private prepare(method: string, data: object, preSets: CoreSiteRequestPreSets): PreparedRequest {
        const mustClean = this.cleanUnicode && CoreTextUtils.instance.hasUnicodeData(data);
        if (mustClean) {
            CoreDomUtils.instance.showToast('core.unicodenotsupported', true, 3000);
        }
        const originalData = {
            ...data,
            brelvowssettingfilter: preSets.filter !== false,
            brelvowssettingfileurl: preSets.rewriteurls !== false,
        };
        const converted = this.ws.convertValuesToString(originalData, mustClean);
        if (!converted) {
            // Not even later: what waits would hold up all that comes after it.
            throw CoreWSError.refused(this.translate.instant('core.unicodenotsupportedcleanerror'));
        }
        const stringify = (value: object): string => CoreUtils.instance.sortAndStringify(value);
        const { typeExpected, responseExpected, splitRequest } = preSets;
        const request: PreparedRequest = {
            method,
            data: converted,
            originalData,
            preSets,
            cacheId: getCacheId(method, converted, stringify),
            oldCacheId: () => getCacheId(method, originalData, stringify),
            startTime: performance.now(),
            wsPreSets: {
                siteUrl: this.site.getURL(),
                wsToken: this.site.getToken(),
                cleanUnicode: mustClean,
                typeExpected,
                responseExpected,
                splitRequest,
                isChange: preSets.isChange,
                isUrgent: preSets.isUrgent,
                noteDate: (date, sentAt) => this.site.id && CoreSiteClock.instance.noteDate(date, this.site.id, sentAt),
            },
        };

        return request;
    }

    private start(request: PreparedRequest): OngoingRequest {
        const { cacheId, preSets, startTime } = request;
        const ongoing: OngoingRequest = {
            cacheId,
            startTime,
            answer: Promise.resolve().then(() => this.findAnswer(request, ongoing)),
            preSets,
            isShared: false,
            isQuiet: Number.isFinite(request.takenOver),
            isRefresh: this.isRefresh(preSets.cacheKey ?? ''),
            age: 'current',
        };
        if (!preSets.forceOffline) {
            this.ongoing.add(ongoing);
        }
        const end = (): boolean => this.ongoing.delete(ongoing);
        ongoing.answer.then(end, end);
        // A screen that takes over what is stored asks only for what was made old, as when people come back to it.
        const isTakenOver = request.takenOver !== undefined;
        const isRefreshed = ongoing.isRefresh && !preSets.omitExpires;
        if (!preSets.forceOffline && (isTakenOver || isRefreshed || this.missed.has(cacheId))) {
            void this.makeUpFor(ongoing, isTakenOver);
        }

        return ongoing;
    }

    /**
     * Has the screens that show an old answer to what people wanted anew ask for it again, until they get it: when the site is back, or after
     * a while, since nobody else may ask it.
     *
     * @param isTakenOver Whether the screen goes on showing what it has if there is no answer at all. Others tell people, who try again.
     */
    private async makeUpFor(ongoing: OngoingRequest, isTakenOver: boolean): Promise<void> {
        const { answer, cacheId } = ongoing;
        const isMissing = await answer.then(
            ({ isOutdated }) => isOutdated,
            (error) => (isTakenOver || this.missed.has(cacheId)) && !CoreUtils.instance.isWebServiceError(error),
        );
        const { pause, revivalPause, isAwaited } = this.missed.get(cacheId) ?? {
            pause: MISSED_PAUSE,
            revivalPause: 0,
            isAwaited: false,
        };
        if (!isMissing || ongoing.isRefused) {
            this.missed.delete(cacheId);
            if (isAwaited && !isMissing) {
                // Somebody else has got it, and the screens that wait for it have not heard.
                await ongoing.saved;
                this.tellScreens(ongoing);
            }
        } else if (!isAwaited) {
            const missed = { pause: 2 * pause, revivalPause, isAwaited: true };
            this.missed.set(cacheId, missed);
            // A busy site seems to come back with each answer, and would be asked the more, the busier it is.
            const failedAt = performance.now();
            const revival = this.silence.ended.pipe(
                filter(() => performance.now() - failedAt >= revivalPause),
                tap(() => (missed.revivalPause = Math.max(2 * revivalPause, MISSED_PAUSE))),
            );
            const others = this.app.isOnline() ? [revival, timer(pause)] : [];
            await firstValueFrom(merge(this.network.onConnect(), ...others));
            missed.isAwaited = false;
            // Unless they have got it meanwhile.
            if (this.missed.get(cacheId) === missed) {
                this.tellScreens(ongoing);
            }
        }
    }

    private async findAnswer(request: PreparedRequest, ongoing: OngoingRequest): Promise<CoreSiteAnswer> {
        return this.check((await this.getFromCache(request)) ?? (await this.ask(request, ongoing)));
    }

    /** Fails when what the site said, or what was stored, is an error. */
    private check(answer: CoreSiteAnswer): CoreSiteAnswer {
        const error = answer.getError();
        if (error) {
            throw new CoreWSError(error);
        }

        return answer;
    }

    /** What is fresh enough, or all there will be. */
    private async getFromCache(request: PreparedRequest): Promise<CoreSiteAnswer | undefined> {
        const { getFromCache, getCacheUsingCacheKey, omitExpires, forceOffline, updateFrequency } = request.preSets;
        if (!getFromCache) {
            return undefined;
        }
        const anyAge = omitExpires || forceOffline || !this.app.isOnline();
        const takenOver = forceOffline || !this.app.isOnline() ? undefined : request.takenOver;
        const delay = request.preSets.lifetime ?? this.site.getExpirationDelay(updateFrequency);
        // Who loads the app again wants to see what is new.
        const usualLifetime = this.wasReloaded ? Math.min(delay, performance.now()) : delay;
        const lifetime = takenOver ?? (anyAge ? undefined : usualLifetime);

        return this.site.responseCache?.get(request, { byKey: getCacheUsingCacheKey, lifetime }).catch((error) => {
            this.logger.error('Cannot read the stored answers', error);

            return undefined;
        });
    }

    private async ask(request: PreparedRequest, ongoing: OngoingRequest): Promise<CoreSiteAnswer> {
        if (request.preSets.forceOffline) {
            throw this.ws.notReached('core.networkerrormsg');
        }
        try {
            const { siteUrl } = request.wsPreSets;
            const isUrgent = !(this.silence.isSilent(siteUrl) && (await this.findOlder(request)));
            const answer = await this.silence.ask(siteUrl, isUrgent, () =>
                request.preSets.isChange ? this.sendChange(request) : this.callWithSecondTry(request),
            );
            if (!answer.isUsable(request.preSets.shape)) {
                this.logger.error(`The answer to ${request.method} lacks what is needed of it`);
                throw this.ws.notReached('core.errorinvalidresponse');
            }
            this.save(request, answer, ongoing);
            this.overtake(ongoing);

            return answer;
        } catch (error) {
            return this.recover(request, error as CoreWSError, ongoing);
        }
    }

    private sendChange(request: PreparedRequest): Promise<CoreSiteAnswer> {
        const send = async () => {
            await Promise.all([...this.changeListeners].map((listener) => listener()));

            return this.callWithSecondTry(request);
        };

        return this.silence.change(request.wsPreSets.siteUrl, !!request.preSets.isUrgent, send, patienceEnd.get());
    }

    /** Asks once more when what made the call fail has been mended meanwhile, or can be. */
    private async callWithSecondTry(request: PreparedRequest): Promise<CoreSiteAnswer> {
        const { method, originalData, preSets, wsPreSets } = request;
        try {
            return await this.callOrEnqueueRequest(request);
        } catch (error) {
            const { siteUrl, wsToken } = this.getSession();
            const isNew = wsToken !== wsPreSets.wsToken || siteUrl !== wsPreSets.siteUrl;
            if (isTokenError(error as CoreWSError) && wsToken && isNew) {
                request.wsPreSets = { ...wsPreSets, siteUrl, wsToken };

                return this.callOrEnqueueRequest(request);
            }
            const isUnicodeError =
                !wsPreSets.cleanUnicode &&
                DATABASE_ERRORS.includes((error as CoreWSError).errorcode ?? '') &&
                CoreTextUtils.instance.hasUnicodeData(originalData);
            if (!isUnicodeError) {
                throw error;
            }

            this.cleanUnicode = true;
            try {
                return await this.callOrEnqueueRequest(this.prepare(method, originalData, preSets));
            } catch (secondError) {
                // It was not the characters then.
                this.cleanUnicode = false;
                throw secondError;
            }
        }
    }

    private getSession(): CoreSiteSession {
        return { siteUrl: this.site.getURL(), wsToken: this.site.getToken() };
    }

    private callOrEnqueueRequest(request: PreparedRequest): Promise<CoreSiteAnswer> {
        const { cacheId, data, preSets, wsPreSets } = request;
        const { isUrgent, skipQueue, reusePending, splitRequest } = preSets;
        const list = splitRequest && data[splitRequest.param];
        // A batch would hold the list whole.
        const mustSplit = Array.isArray(list) && list.length > splitRequest!.maxLength;
        const queue = wsPreSets.isChange ? this.changeQueue : this.queue;
        if (isUrgent || skipQueue || mustSplit || !this.site.wsAvailable(BATCH_FUNCTION)) {
            return queue.send(request);
        }

        return (
            (reusePending && queue.findPending(cacheId)) ||
            queue.enqueueRequest({ cacheId, method: request.method, data, wsPreSets })
        );
    }

    /** Equal calls that went out before this one may tell less, although they come later. */
    private overtake({ cacheId, preSets, startTime }: OngoingRequest): void {
        if (preSets.saveToCache) {
            for (const other of this.ongoing) {
                if (other.cacheId === cacheId && other.startTime < startTime) {
                    other.age = 'overtaken';
                }
            }
        }
    }

    /** Who waits for the answer does not wait for this. */
    private save(request: PreparedRequest, answer: CoreSiteAnswer, ongoing: OngoingRequest): void {
        const text = request.preSets.saveToCache && this.site.responseCache ? answer.toText() : undefined;
        if (text !== undefined) {
            const askedAt = Date.now() - (performance.now() - request.startTime);
            ongoing.saved = this.site.responseCache
                ?.save(request, text, ongoing.age, askedAt)
                .catch((error) => this.logger.error('Cannot store an answer', error));
        }
    }

    /** Does what a failed call asks for, and gives an older answer if there is one and it will do. */
    private async recover(request: PreparedRequest, error: CoreWSError, ongoing: OngoingRequest): Promise<CoreSiteAnswer> {
        const { preSets, originalData, startTime } = request;
        const { cacheErrors, deleteCacheIfWSError } = preSets;
        // A site that has moved meanwhile says nothing of the session at its old address.
        const hasMoved = isTokenError(error) && request.wsPreSets.siteUrl !== this.site.getURL();
        const isAnnounced = hasMoved || this.sessionErrors.announce(error, originalData, this.site.id, startTime);
        ongoing.isRefused = isAnnounced || CoreUtils.instance.isWebServiceError(error);
        const canAgree = this.site.wsAvailable('core_user_agree_site_policy');
        // The user is only led through what the open account asks for. Of others they hear by the error.
        const isOpen = CoreSites.instance.isCurrentSite(this.site.id);
        error.isTreated = isAnnounced && isOpen && (canAgree || error.errorcode !== 'sitepolicynotagreed');
        if (!isOpen && isTokenError(error)) {
            error.message = this.translate.instant('core.lostconnection');
        }
        if (error.errorcode && cacheErrors?.includes(error.errorcode)) {
            this.save(request, CoreSiteAnswer.fromValue(error), ongoing);
            throw error;
        }
        if (deleteCacheIfWSError && CoreUtils.instance.isWebServiceError(error)) {
            await this.site.responseCache?.delete(request).catch(() => undefined);
            throw error;
        }

        // A site that refuses may have taken away what the stand-in would show.
        const answer = await this.findOlder(request, !CoreUtils.instance.isWebServiceError(error));
        if (!answer) {
            throw error;
        }

        return answer;
    }

    /** What the site said before, however long ago, if that will do; else what may stand in for it. */
    private async findOlder(request: PreparedRequest, mayStandIn = true): Promise<CoreSiteAnswer | undefined> {
        const { emergencyCache, getEmergencyCacheUsingCacheKey, getCacheUsingCacheKey, standIn } = request.preSets;
        if (emergencyCache === false) {
            return undefined;
        }
        const byKey = getEmergencyCacheUsingCacheKey || getCacheUsingCacheKey;
        const older = await this.site.responseCache?.get(request, { byKey }).catch(() => undefined);
        if (older || !standIn || !mayStandIn) {
            return older;
        }
        const value = await standIn().catch(() => undefined);

        return value === undefined ? undefined : CoreSiteAnswer.fromValue(value);
    }
}
