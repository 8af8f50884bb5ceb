import { inject, Service } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { EMPTY, merge, Observable, Subject, throttleTime } from 'rxjs';

import { DeviceNetwork } from '@device/network';
import type { NavController } from '@navigation/nav-controller';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** A notification that came to the device, as features get it. */
export interface CorePushNotificationsNotificationData {
    /** The account that it belongs to; absent when it is not on the device. */
    site?: string;
    /** Set for a notification, not for a message. */
    notif?: number | string | boolean;
    /** What of the site sent it. */
    brelvocomponent?: string;
    /** Which kind of its notifications it is. */
    name?: string;
    courseid?: number | string;
    /** The page of the site that it is about. */
    contexturl?: string;
    title?: string;
    message?: string;
    customdata?: Record<string, unknown>;
    [field: string]: unknown;
}

/** Opens what some notifications are about. */
export interface CorePushNotificationsClickHandler {
    name: string;
    /** Higher comes first. */
    priority?: number;
    /** The feature with which a site switches the handler off. */
    featureName?: string;
    /** Only answers: every handler is asked. */
    handles(notification: CorePushNotificationsNotificationData): boolean | Promise<boolean>;
    /** @param nav Where the notification stands in a list; without, it opens through the main menu. */
    handleClick(notification: CorePushNotificationsNotificationData, nav?: NavController): Promise<unknown>;
}

/** How often a busy site, which seems to return again and again, is asked because of that, in milliseconds. */
const RETURN_PAUSE = 60_000;

/** Finds the feature that opens a notification which the user tapped. */
@Service()
export class CorePushNotificationsDelegate {
    /**
     * Tells when something may have come without a push: people are back, or the line or the site is. Browsers get none, and the next run of
     * the background work may be minutes away.
     */
    readonly unannounced: Observable<unknown> = merge(
        inject(Platform).resume,
        inject(DeviceNetwork).onConnect(),
        inject(CoreSiteSilence).returned.pipe(throttleTime(RETURN_PAUSE)),
    );

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CorePushNotificationsDelegate');
    private readonly sites = inject(CoreSitesProvider);
    private readonly clickHandlers = new Map<string, CorePushNotificationsClickHandler>();
    private readonly counterHandlers: Record<string, string> = {};
    private readonly recounts: ((siteId: string) => Promise<unknown>)[] = [];
    private readonly streams: Record<string, Subject<CorePushNotificationsNotificationData>> = {
        receive: new Subject(),
        click: new Subject(),
    };

    /** Gives false when a handler of that name is there already. */
    registerClickHandler(handler: CorePushNotificationsClickHandler): boolean {
        if (this.clickHandlers.has(handler.name)) {
            this.logger.log(`Addon '${handler.name}' already registered`);

            return false;
        }
        this.logger.log(`Registered addon '${handler.name}'`);
        this.clickHandlers.set(handler.name, handler);
        handler.priority ??= 0;

        return true;
    }

    /** Opens a notification that was tapped outside the app, and tells the listeners of "click". */
    async clicked(notification?: CorePushNotificationsNotificationData): Promise<void> {
        if (notification) {
            this.streams['click'].next(notification);
            await this.open(notification);
        }
    }

    /** Starts the best handler of a notification, without waiting for it. */
    async open(notification: CorePushNotificationsNotificationData, nav?: NavController): Promise<void> {
        const handlers = [...this.clickHandlers.values()];
        const takes = await Promise.allSettled(
            handlers.map(
                async (handler) =>
                    !(await this.isFeatureDisabled(handler, notification.site)) && (await handler.handles(notification)),
            ),
        );
        const [best] = handlers
            .filter((_, index) => {
                const result = takes[index];

                return result.status === 'fulfilled' && result.value;
            })
            .sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
        const open = async () => best?.handleClick(notification, nav);
        void open().catch((error) => this.domUtils.showErrorModal(error));
    }

    async isFeatureDisabled(handler: CorePushNotificationsClickHandler, siteId?: string): Promise<boolean> {
        return !!siteId && !!handler.featureName && this.sites.isFeatureDisabled(handler.featureName, siteId);
    }

    /** Tells the listeners of "receive" of a notification that came while the app is on screen. */
    received(notification: CorePushNotificationsNotificationData): void {
        this.streams['receive'].next(notification);
    }

    on(eventName: string): Observable<CorePushNotificationsNotificationData> {
        if (Object.hasOwn(this.streams, eventName)) {
            return this.streams[eventName].asObservable();
        }
        const names = Object.keys(this.streams).join(', ');
        this.logger.warn(`'${eventName}' event name is not allowed. Use one of the following: '${names}'.`);

        return EMPTY;
    }

    /**
     * Notes a feature whose count of unread things is part of the badge.
     *
     * @param recount Asks the site of an account anew, and tells the count.
     */
    registerCounterHandler(name: string, recount?: (siteId: string) => Promise<unknown>): void {
        if (this.isCounterHandlerRegistered(name)) {
            this.logger.log(`Handler '${name}' as badge counter handler already registered.`);
        } else {
            this.logger.debug(`Registered handler '${name}' as badge counter handler.`);
            this.counterHandlers[name] = name;
            if (recount) {
                this.recounts.push(recount);
            }
        }
    }

    /** Has all features count anew what is unread in an account, which need not be open. Never fails. */
    async recount(siteId: string): Promise<void> {
        await Promise.allSettled(this.recounts.map((recount) => recount(siteId)));
    }

    isCounterHandlerRegistered(name: string): boolean {
        return Object.hasOwn(this.counterHandlers, name);
    }

    getCounterHandlers(): Record<string, string> {
        return this.counterHandlers;
    }
}
