import { inject, Service, Type } from '@angular/core';

import { DeviceCredentials } from '@device/credentials';
import { CoreOfflineTable, integer, text } from '@providers/sync/offline-table';

import type { AddonModQuizAccessRuleHandler } from '../../providers/access-rules-delegate';
import type { AddonModQuizAttemptWSData, AddonModQuizPreflightData, AddonModQuizQuizWSData } from '../../providers/records';

const FIELD = 'quizpassword';

/** Asks for the password of a quiz, and remembers the one that the site took. */
@Service()
export class AddonModQuizAccessPasswordHandler implements AddonModQuizAccessRuleHandler {
    static readonly PASSWORD_TABLE = 'addon_mod_quiz_access_password';

    readonly name = 'AddonModQuizAccessPassword';
    readonly ruleName = 'quizaccess_password';

    /** Passwords by the ids of their quizzes, unreadable for others. */
    private readonly passwords = new CoreOfflineTable(
        AddonModQuizAccessPasswordHandler.PASSWORD_TABLE,
        {
            id: integer,
            password: text,
            /** Milliseconds. */
            timemodified: integer,
        },
        ['id'],
        { name: 'AddonModQuizAccessPasswordHandler', version: 1 },
    );
    private readonly credentials = inject(DeviceCredentials);

    isEnabled(): boolean {
        return true;
    }

    async isPreflightCheckRequired(
        { id }: AddonModQuizQuizWSData,
        _attempt?: AddonModQuizAttemptWSData,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<boolean> {
        return !(await this.passwords.has({ id }, siteId));
    }

    async getPreflightComponent(): Promise<Type<unknown>> {
        return (await import('./form')).AddonModQuizAccessPasswordComponent;
    }

    async getFixedPreflightData(
        { id }: AddonModQuizQuizWSData,
        preflightData: AddonModQuizPreflightData,
        _attempt?: AddonModQuizAttemptWSData,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        if (preflightData[FIELD] === undefined) {
            preflightData[FIELD] = await this.getPassword(id, siteId);
        }
    }

    async notifyPreflightCheckPassed(
        { id }: AddonModQuizQuizWSData,
        _attempt: AddonModQuizAttemptWSData | undefined,
        preflightData: AddonModQuizPreflightData,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        const password = preflightData[FIELD];
        if (typeof password === 'string') {
            await this.storePassword(id, password, siteId);
        }
    }

    /** The password may have been changed on the site: the user has to be asked for the new one. */
    async notifyPreflightCheckFailed(
        { id }: AddonModQuizQuizWSData,
        _attempt: AddonModQuizAttemptWSData | undefined,
        preflightData: AddonModQuizPreflightData,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        delete preflightData[FIELD];
        await this.passwords.delete({ id }, siteId);
    }

    async storePassword(id: number, password: string, siteId?: string): Promise<void> {
        await this.passwords.put({ id, password: await this.credentials.protect(password), timemodified: Date.now() }, siteId);
    }

    /** Fails when none is stored. */
    private async getPassword(id: number, siteId?: string): Promise<string> {
        return this.credentials.reveal((await this.passwords.get({ id }, siteId)).password);
    }
}
