import { outliveTranslation } from './translated-words';

describe('What the app writes in a page that the browser translates', () => {
    beforeAll(outliveTranslation);
    afterEach(() => document.body.replaceChildren());

    /** Lets the browser see what was done. */
    const settle = () => new Promise((resolve) => setTimeout(resolve));

    const translate = async (words: Text, isPutBefore = false) => {
        const translation = document.createElement('font');
        translation.setAttribute('style', 'vertical-align: inherit;');
        translation.append('Senden');
        if (isPutBefore) {
            words.before(translation);
            words.remove();
        } else {
            words.replaceWith(translation);
        }
        await settle();

        return translation;
    };

    const show = async (html: string, isPutBefore?: boolean) => {
        document.body.innerHTML = html;
        const place = document.querySelector('p')!;
        const words = place.lastChild as Text;
        const translation = await translate(words, isPutBefore);
        expect(place.textContent).toBe('Senden');

        return { place, words, translation };
    };

    it.each([true, false])('shows, also if that is nothing, and is translated again', async (isPutBefore) => {
        const { place, words } = await show('<p>Send</p>', isPutBefore);
        words.data = 'Sent';
        await settle();
        expect(place.textContent).toBe('Sent');
        await translate(words, isPutBefore);
        expect(place.textContent).toBe('Senden');
        words.data = '';
        await settle();
        expect(place.textContent).toBe('');
    });

    it.each(['', 'Sent'])(
        'shows when it was written, or taken away, on a screen that is out of the page meanwhile',
        async (news) => {
            const { place, words } = await show('<p>Send</p>');
            place.remove();
            await settle();
            if (news) {
                words.data = news;
            } else {
                words.remove();
            }
            document.body.append(place);
            await settle();
            expect(place.textContent).toBe(news);
        },
    );

    it('goes, and comes back elsewhere', async () => {
        const { place, words } = await show('<p>Send</p>');
        words.remove();
        await settle();
        expect(place.textContent).toBe('');
        place.before(words);
        await translate(words);
        place.append(words);
        await settle();
        expect(document.body.textContent).toBe('Send');
    });

    it('is there once when the browser shows the original again', async () => {
        for (const original of ['own', 'copied'] as const) {
            const { place, words, translation } = await show('<p>Send</p>');
            translation.replaceWith(original === 'own' ? words : 'Send');
            await settle();
            expect(place.textContent).toBe('Send');
            words.data = 'Sent';
            expect(place.textContent).toBe('Sent');
        }
    });

    it.each(['core-format-text', 'p translate=no'])('leaves what people copied from a translation: %s', async (tag) => {
        document.body.innerHTML = `<${tag}>Mine<font style="vertical-align: inherit;"> and copied</font></${tag}>`;
        const place = document.body.firstElementChild!;
        for (const words of ['New', 'Newer']) {
            [...place.childNodes].filter((node) => node instanceof Text).forEach((node) => node.remove());
            place.prepend(words);
            await settle();
            expect(place.textContent).toBe(`${words} and copied`);
        }
    });
});
