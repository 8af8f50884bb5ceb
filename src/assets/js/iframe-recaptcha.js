// Runs in the frames of the iOS app. The site's challenge page calls two functions of its window; this hands their calls on.
(() => {
    if (window === window.top) {
        return;
    }

    const tell = (message) =>
        window.top.postMessage(
            { environment: 'brelvoapp', context: 'recaptcha', frameUrl: location.href, ...message },
            '*',
        );

    window.recaptchacallback = (value) => tell({ action: 'callback', value });
    window.recaptchaexpiredcallback = () => tell({ action: 'expired' });
})();
