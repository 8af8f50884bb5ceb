import { followPalette } from './author-colours';

describe('followPalette', () => {
    it('comes to an end whatever stands in place of a colour', () => {
        const text = document.createElement('div');
        for (const colour of ['rgb(1 . . var(--a))', 'rgb(9999 0 0 var(--a))', 'rgb(0 0 0 / 9 var(--a))', 'rgb(0, 0, 128)']) {
            const words = document.createElement('p');
            // Browsers keep what depends on a variable; not all that tests run in do.
            Object.defineProperty(words.style, 'color', { value: colour });
            words.setAttribute('color', colour);
            text.append(words);
        }
        followPalette(text);

        expect([...text.children].map(({ className }) => className)).toEqual(['', '', '', 'core-author-text']);
    });
});
