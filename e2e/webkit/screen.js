// Runs first in every frame, and tells what a person sees there. Packages play on other origins, so frames ask each other.
{
    const isShown = (element) => element.getBoundingClientRect().width && !element.closest('.ion-page-hidden');
    const frames = () => [...document.querySelectorAll('iframe')].filter(isShown);
    const ask = (frame, question) =>
        new Promise((answer) => {
            const { port1, port2 } = new MessageChannel();
            port1.onmessage = ({ data }) => answer(data);
            // A frame without scripts never answers.
            setTimeout(answer, 1000);
            frame.contentWindow.postMessage({ phone: question }, '*', [port2]);
        });

    const tellText = async () => {
        const texts = await Promise.all(frames().map((frame) => ask(frame, {})));

        return [document.body?.innerText, ...texts].filter(Boolean).join('\n');
    };

    const textsOf = (element) => [
        element.innerText,
        element.ariaLabel,
        element.shadowRoot?.querySelector('button')?.ariaLabel,
        element.placeholder,
        element.labels?.[0]?.innerText,
    ];

    /** The middle of the last element with this text or label that can be tapped. */
    const find = async (question) => {
        const element = [...document.querySelectorAll(question.selector)]
            .filter(isShown)
            .filter((found) => textsOf(found).some((text) => text?.trim().startsWith(question.wanted)))
            .at(-1);
        if (element) {
            element.scrollIntoView({ block: 'center' });
            const middles = [];
            for (let looks = 0; looks < 2; looks++) {
                await new Promise((done) => setTimeout(done, 200));
                const { x, y, width, height } = element.getBoundingClientRect();
                middles.push({ x: x + width / 2, y: y + height / 2 });
            }
            const [{ x, y }, middle] = middles;
            // What still moves would not be hit.
            const rests = x === middle.x && y === middle.y;

            return rests && element.contains(document.elementFromPoint(x, y)) ? middle : null;
        }
        for (const frame of frames()) {
            const place = await ask(frame, question);
            if (place) {
                const { x, y } = frame.getBoundingClientRect();

                return { x: x + place.x, y: y + place.y };
            }
        }

        return null;
    };

    try {
        void window.top.document;
    } catch {
        // Safari shows nothing that a frame of another origin asks, and answers at once.
        Object.assign(window, { alert() {}, confirm: () => false, prompt: () => null });
    }

    const answer = (question) => (question.selector ? find(question) : tellText());
    window.askScreen = answer;
    window.addEventListener('message', (event) => {
        if (event.data?.phone) {
            event.stopImmediatePropagation();
            void answer(event.data.phone).then((found) => event.ports[0].postMessage(found));
        }
    });
}
