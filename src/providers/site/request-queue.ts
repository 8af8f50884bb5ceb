import { CoreWSError, CoreWSPreSets, CoreWSProvider } from '../ws';

import type { CoreWSErrorFields } from '../ws/error';
import { CoreSiteAnswer } from './answer';

const BATCH_FUNCTION = 'tool_mobile_call_external_functions';

/** Settings of a call travel beside its arguments, under names that begin with this. */
const SETTING_PREFIX = 'brelvows';

export interface CoreSiteQueuedRequest {
    cacheId: string;
    method: string;
    /** The arguments as texts. */
    data: Record<string, unknown>;
    wsPreSets: CoreWSPreSets;
}

interface WaitingRequest extends CoreSiteQueuedRequest {
    answer: Promise<CoreSiteAnswer>;
    resolve: (answer: CoreSiteAnswer | PromiseLike<CoreSiteAnswer>) => void;
    reject: (error: unknown) => void;
}

interface BatchAnswer {
    responses?: { error?: boolean; exception?: string; data?: string }[];
}

export type CoreSiteSession = Pick<CoreWSPreSets, 'siteUrl' | 'wsToken'>;

interface QueueOptions {
    delay: number;
    limit: number;
    /** Whether a request that stayed alone goes as a batch too. */
    alwaysBatch: boolean;
    /** That of now. A request may have been made before the last login, or before the site moved. */
    getSession(): CoreSiteSession;
}

function toBatchEntry({ method, data }: CoreSiteQueuedRequest): Record<string, unknown> {
    const args: Record<string, unknown> = {};
    const settings: Record<string, unknown> = {};
    for (const [name, value] of Object.entries(data)) {
        if (!name.startsWith(`${SETTING_PREFIX}setting`)) {
            args[name] = value;
        } else {
            const setting = name.slice(SETTING_PREFIX.length);
            const isFlag = setting === 'settingfilter' || setting === 'settingfileurl';
            settings[setting] = isFlag ? (value === 'true' ? '1' : '0') : value;
        }
    }

    return { function: method, arguments: JSON.stringify(args), ...settings };
}

/** Gathers the requests that are made close together and sends them as one. */
export class CoreSiteRequestQueue {
    private queue: WaitingRequest[] = [];
    private timer?: ReturnType<typeof setTimeout>;

    constructor(
        private readonly ws: CoreWSProvider,
        private readonly options: QueueOptions,
    ) {}

    /** The answer that an equal request waits for, if it has not been sent yet. */
    findPending(cacheId: string): Promise<CoreSiteAnswer> | undefined {
        const pending = this.queue.find((request) => request.cacheId === cacheId);

        return pending?.answer.then((answer) => {
            // Each of them needs a copy of its own.
            answer.toText();

            return answer;
        });
    }

    enqueueRequest(request: CoreSiteQueuedRequest): Promise<CoreSiteAnswer> {
        const { promise, resolve, reject } = Promise.withResolvers<CoreSiteAnswer>();
        this.add({ ...request, answer: promise, resolve, reject });

        return promise;
    }

    async send({ method, data, wsPreSets }: CoreSiteQueuedRequest): Promise<CoreSiteAnswer> {
        return CoreSiteAnswer.fromValue(await this.ws.call(method, data, wsPreSets));
    }

    private add(request: WaitingRequest): void {
        this.queue.push(request);
        if (this.queue.length >= this.options.limit) {
            void this.processRequestQueue();
        } else {
            this.timer ??= setTimeout(() => void this.processRequestQueue(), this.options.delay);
        }
    }

    private async processRequestQueue(): Promise<void> {
        clearTimeout(this.timer);
        this.timer = undefined;
        const requests = this.queue;
        this.queue = [];
        if (requests.length === 1 && !this.options.alwaysBatch) {
            requests[0].resolve(this.send(requests[0]));

            return;
        }

        try {
            const { isChange, noteDate, wsToken: oldToken } = requests[0].wsPreSets;
            const { siteUrl, wsToken: newToken } = this.options.getSession();
            const wsToken = newToken || oldToken;
            const data = { requests: requests.map(toBatchEntry) };
            const preSets = { siteUrl, wsToken, isChange, noteDate };
            const { responses } = await this.ws.call<BatchAnswer>(BATCH_FUNCTION, data, preSets);
            if (!Array.isArray(responses)) {
                throw this.ws.notReached('core.errorinvalidresponse');
            }
            requests.forEach((request, index) => this.settle(request, responses[index], responses.length > 0));
        } catch (error) {
            // A firewall that turns a batch away means one of its requests, or their size: the others must not go down with it.
            const isTurnedAway = requests.length > 1 && (error as Partial<CoreWSError>)?.errorcode === 'notdone';
            requests.forEach((request) => (isTurnedAway ? request.resolve(this.send(request)) : request.reject(error)));
        }
    }

    private settle(
        request: WaitingRequest,
        response: NonNullable<BatchAnswer['responses']>[number] | undefined,
        hasAnswers: boolean,
    ): void {
        if (response) {
            try {
                request.resolve(this.readResponse(response, request.wsPreSets));
            } catch (error) {
                request.reject(error);
            }
        } else if (hasAnswers) {
            this.add(request);
        } else {
            // A site that answers nothing to a batch would do so for ever.
            request.resolve(this.send(request));
        }
    }

    private readResponse(
        { error, exception, data }: NonNullable<BatchAnswer['responses']>[number],
        wsPreSets: CoreWSPreSets,
    ): CoreSiteAnswer {
        if (error) {
            const problem = this.parse<CoreWSErrorFields>(exception) ?? this.ws.notReached('core.errorinvalidresponse');
            // So a batch calls any trouble of the site's own, which has no code in the answer to a single call.
            const isTrouble = problem.errorcode === 'generalexceptionmessage';
            throw new CoreWSError(isTrouble ? { ...problem, message: problem.message, errorcode: undefined } : problem);
        }
        const parsed = this.parse<unknown>(data);
        if (parsed === undefined && data) {
            throw this.ws.notReached('core.errorinvalidresponse');
        }
        const checked = this.ws.checkAnswer(parsed, wsPreSets);

        return CoreSiteAnswer.fromValue(checked, checked === parsed ? data : undefined);
    }

    private parse<T = object>(text: string | undefined): T | undefined {
        try {
            return JSON.parse(text ?? '');
        } catch {
            return undefined;
        }
    }
}
