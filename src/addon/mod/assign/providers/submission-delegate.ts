import { inject, Injector, Service } from '@angular/core';

import { CoreDelegate } from '@providers/delegate';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { AddonModAssignBaseSubmissionHandler } from '../classes/base-submission-handler';
import type { AddonModAssignPluginComponentType, AddonModAssignSubmissionHandler } from '../classes/submission-handler';
import { AddonModAssignDefaultSubmissionHandler } from './default-submission-handler';
import type { AddonModAssignAssign, AddonModAssignPlugin } from './records';

/** What the operation of a handler takes: see `AddonModAssignSubmissionHandler`. */
type ParametersOf<Name extends keyof AddonModAssignSubmissionHandler> = Parameters<
    Extract<AddonModAssignSubmissionHandler[Name], (...args: never[]) => unknown>
>;

/** Knows the plug-ins that submissions are made of, and asks the handler of each. What fails there fails here. */
@Service()
export class AddonModAssignSubmissionDelegate extends CoreDelegate<AddonModAssignSubmissionHandler> {
    protected override readonly handlerNameProperty = 'type';
    protected override readonly defaultHandler = inject(AddonModAssignDefaultSubmissionHandler);

    constructor() {
        super('AddonModAssignSubmissionDelegate');
    }

    /** Whether what the site has already can be changed without a connection. */
    async canPluginEditOffline(...params: ParametersOf<'canEditOffline'>): Promise<boolean> {
        return !!(await this.executeFunctionOnEnabled(params[2].type, 'canEditOffline', params));
    }

    /** Drops what was only kept for the form. */
    async clearPluginTmpData(...params: ParametersOf<'clearTmpData'>): Promise<void> {
        await this.executeFunctionOnEnabled(params[2].type, 'clearTmpData', params);
    }

    /** Adds what an earlier attempt held to the data of a new one. */
    async copyPluginSubmissionData(...params: ParametersOf<'copySubmissionData'>): Promise<void> {
        await this.executeFunctionOnEnabled(params[1].type, 'copySubmissionData', params);
    }

    /** Removes what was stored beside a submission that waited. */
    async deletePluginOfflineData(...params: ParametersOf<'deleteOfflineData'>): Promise<void> {
        await this.executeFunction(params[2].type, 'deleteOfflineData', params);
    }

    async getComponentForPlugin(
        injector: Injector,
        plugin: AddonModAssignPlugin,
        edit = false,
    ): Promise<AddonModAssignPluginComponentType | undefined> {
        return this.executeFunctionOnEnabled(plugin.type, 'getComponent', [injector, plugin, edit]);
    }

    /** The files that a download of the assignment fetches. */
    async getPluginFiles(...params: ParametersOf<'getPluginFiles'>): Promise<CoreWSExternalFile[]> {
        return (await this.executeFunctionOnEnabled(params[2].type, 'getPluginFiles', params)) ?? [];
    }

    getPluginName(plugin: AddonModAssignPlugin): string | undefined {
        return this.executeFunctionOnEnabled(plugin.type, 'getPluginName', [plugin]);
    }

    /** In bytes. */
    async getPluginSizeForCopy(...params: ParametersOf<'getSizeForCopy'>): Promise<number> {
        return (await this.executeFunctionOnEnabled(params[1].type, 'getSizeForCopy', params)) ?? 0;
    }

    /** In bytes. */
    async getPluginSizeForEdit(...params: ParametersOf<'getSizeForEdit'>): Promise<number> {
        return (await this.executeFunctionOnEnabled(params[2].type, 'getSizeForEdit', params)) ?? 0;
    }

    async hasPluginDataChanged(...params: ParametersOf<'hasDataChanged'>): Promise<boolean> {
        return !!(await this.executeFunctionOnEnabled(params[2].type, 'hasDataChanged', params));
    }

    isPluginEmpty(assign: AddonModAssignAssign, plugin: AddonModAssignPlugin): boolean {
        return !!this.executeFunctionOnEnabled(plugin.type, 'isEmpty', [assign, plugin]);
    }

    async isPluginSupportedForEdit(pluginType: string): Promise<boolean> {
        return this.hasHandler(pluginType, true) && !!(await this.executeFunctionOnEnabled(pluginType, 'isEnabledForEdit'));
    }

    /** Reads what the plug-in shows, for later. */
    async prefetch(...params: ParametersOf<'prefetch'>): Promise<void> {
        await this.executeFunctionOnEnabled(params[2].type, 'prefetch', params);
    }

    /** Whether preparing the data of the submission changes stored files. */
    keepsFiles(pluginType: string): boolean {
        return !!this.getHandler(pluginType, true)?.keepsFiles;
    }

    /** Whether what is stored of the plug-in goes to the site as it is. */
    isSentAsStored(pluginType: string): boolean {
        const { prepareSyncData } = AddonModAssignBaseSubmissionHandler.prototype;

        return this.getHandler(pluginType, true)?.prepareSyncData === prepareSyncData;
    }

    /** Adds what the form holds to the data of the submission. */
    async preparePluginSubmissionData(...params: ParametersOf<'prepareSubmissionData'>): Promise<void> {
        await this.executeFunctionOnEnabled(params[2].type, 'prepareSubmissionData', params);
    }

    /** Makes, of what was stored, what the site gets. The account on screen may be another one, or none. */
    async preparePluginSyncData(...params: ParametersOf<'prepareSyncData'>): Promise<void> {
        await this.executeFunction(params[2].type, 'prepareSyncData', params);
    }
}
