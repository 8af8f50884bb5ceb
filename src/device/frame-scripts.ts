/** What some web views offer for frames whose pages the app cannot reach into: those of iOS. */
export abstract class DeviceFrameScripts {
    abstract isAvailable(): boolean;

    /** Runs a script file in the document of every frame from then on. */
    abstract addScript(id: string, file: string, injectAtEnd?: boolean): Promise<void>;

    /** Sets a cookie where pages in frames find it. */
    abstract setCookie(cookie: { name: string; value: string; domain: string }): Promise<void>;
}
