import { inject, Injector, Service } from '@angular/core';

import { CoreDelegate } from '@providers/delegate';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type { AddonModAssignFeedbackHandler } from '../classes/feedback-handler';
import type { AddonModAssignPluginComponentType } from '../classes/submission-handler';
import { AddonModAssignDefaultFeedbackHandler } from './default-feedback-handler';
import type { AddonModAssignPlugin, AddonModAssignPluginData } from './records';

/** What the operation of a handler takes: see `AddonModAssignFeedbackHandler`. */
type ParametersOf<Name extends keyof AddonModAssignFeedbackHandler> = Parameters<
    Extract<AddonModAssignFeedbackHandler[Name], (...args: never[]) => unknown>
>;

/** Knows the plug-ins that feedback is made of, and asks the handler of each. What fails there fails here. */
@Service()
export class AddonModAssignFeedbackDelegate extends CoreDelegate<AddonModAssignFeedbackHandler> {
    protected override readonly handlerNameProperty = 'type';
    protected override readonly defaultHandler = inject(AddonModAssignDefaultFeedbackHandler);

    constructor() {
        super('AddonModAssignFeedbackDelegate');
    }

    /** Forgets what the grader wrote for a student and has not given with a grade. */
    async discardPluginFeedbackData(
        assignId: number,
        userId: number,
        plugin: AddonModAssignPlugin,
        siteId?: string,
    ): Promise<void> {
        await this.executeFunctionOnEnabled(plugin.type, 'discardDraft', [assignId, userId, siteId]);
    }

    async getComponentForPlugin(
        injector: Injector,
        plugin: AddonModAssignPlugin,
    ): Promise<AddonModAssignPluginComponentType | undefined> {
        return this.executeFunctionOnEnabled(plugin.type, 'getComponent', [injector, plugin]);
    }

    /** What the grader wrote for a student and has not given with a grade yet. */
    async getPluginDraftData(
        assignId: number,
        userId: number,
        plugin: AddonModAssignPlugin,
        siteId?: string,
    ): Promise<AddonModAssignPluginData | undefined> {
        return this.executeFunctionOnEnabled(plugin.type, 'getDraft', [assignId, userId, siteId]);
    }

    /** The files that a download of the assignment fetches. */
    async getPluginFiles(...params: ParametersOf<'getPluginFiles'>): Promise<CoreWSExternalFile[]> {
        return (await this.executeFunctionOnEnabled(params[2].type, 'getPluginFiles', params)) ?? [];
    }

    getPluginName(plugin: AddonModAssignPlugin): string | undefined {
        return this.executeFunctionOnEnabled(plugin.type, 'getPluginName', [plugin]);
    }

    async hasPluginDataChanged(...params: ParametersOf<'hasDataChanged'>): Promise<boolean> {
        return !!(await this.executeFunctionOnEnabled(params[2].type, 'hasDataChanged', params));
    }

    isPluginSupported(pluginType: string): boolean {
        return this.hasHandler(pluginType, true);
    }

    /** Reads what the plug-in shows, for later. */
    async prefetch(...params: ParametersOf<'prefetch'>): Promise<void> {
        await this.executeFunctionOnEnabled(params[2].type, 'prefetch', params);
    }

    /** Adds what the grader wrote to the data that goes with a grade. */
    async preparePluginFeedbackData(...params: ParametersOf<'prepareFeedbackData'>): Promise<void> {
        await this.executeFunctionOnEnabled(params[2].type, 'prepareFeedbackData', params);
    }

    async saveFeedbackDraft(...params: ParametersOf<'saveDraft'>): Promise<void> {
        await this.executeFunctionOnEnabled(params[2].type, 'saveDraft', params);
    }
}
