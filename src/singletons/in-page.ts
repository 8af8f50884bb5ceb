/**
 * Resolves once an element stands in the page: a screen that waits for more holds back what it has drawn already. For one that never gets
 * there it does not resolve.
 */
export function whenInPage(element: Element): Promise<void> {
    return new Promise((resolve) => {
        if (element.isConnected) {
            resolve();

            return;
        }
        const observer = new ResizeObserver(() => {
            if (element.isConnected) {
                observer.disconnect();
                resolve();
            }
        });
        // What stands in a line has no size of its own.
        for (let around: Element | null = element; around; around = around.parentElement) {
            observer.observe(around);
        }
    });
}
