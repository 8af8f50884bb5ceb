/** What tests set before the app starts, each for itself, since they run side by side. */
export function readDemoSetting(name: string): string | null {
    try {
        return localStorage.getItem(`quenlark-${name}`);
    } catch {
        // Not every place has such a storage, nor may every page use it.
        return null;
    }
}
