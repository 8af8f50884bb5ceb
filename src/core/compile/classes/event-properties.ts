/** What is known of the zone besides its types. */
interface ZoneWithPatches {
    __load_patch(
        name: string,
        patch: (global: typeof globalThis, zone: unknown, api: { patchOnProperties(target: object, names: null): void }) => void,
        ignoreDuplicate: boolean,
    ): void;
}

/** Has the screen follow what scripts do in handlers that they set as properties, such as `element.onclick = ...`. */
export function followEventProperties(): void {
    const zone = (globalThis as { Zone?: ZoneWithPatches }).Zone;
    zone?.__load_patch(
        'event properties',
        (_global, _zone, api) =>
            [
                window,
                Document.prototype,
                HTMLElement.prototype,
                SVGElement.prototype,
                XMLHttpRequestEventTarget.prototype,
                XMLHttpRequest.prototype,
                FileReader.prototype,
                WebSocket.prototype,
            ].forEach((target) => api.patchOnProperties(target, null)),
        true,
    );
}
