import { getTextDirection } from './text-direction';

const read = (html: string, wasFromRight?: boolean) => {
    const text = document.createElement('div');
    text.innerHTML = html;

    return getTextDirection(text, wasFromRight);
};

describe('The direction of a text', () => {
    it.each([
        ['HTML هي لغة ترميز تستخدم مع CSS لبناء الصفحات'],
        ['HTML و CSS: ما الفرق؟'],
        ['\\(x^2 = 4\\) ما حل هذه المعادلة؟'],
        ['$$\\frac{\\sin a}{b}$$ اُحسُب'],
        ['https://school.example/courses/view/all שימו לב'],
        ['WhatsApp: מַה שְּׁלוֹמְךָ?'],
        ['Python چیست و چه کاربردی دارد؟'],
        ['HTML ߒߞߏ ߞߊ߲ ߠߋ߬, Word 𞤀𞤣𞤤𞤢𞤥 𞤆𞤵𞤤𞤢𞤪'],
        ['<ul><li dir="rtl">المد</li><li dir="rtl">الجزر</li></ul>'],
        ['<p>Python:</p><pre>for name in names: print(name)</pre><p>ما الخطأ هنا؟</p>'],
    ])('is from the right by most of the words in %s', (html) => expect(read(html)).toBe('rtl'));

    it.each([
        [''],
        ['(2, 3) 🙂'],
        ['The word كتاب means book.'],
        ['book = كتاب'],
        ['阿拉伯语里的书是كتاب'],
        ['درس Adobe Photoshop'],
        ['Choose the word: <select><option>كتاب</option><option>قلم</option><option>بيت</option><option>باب</option></select>'],
    ])('is left to the first letter in %s', (html) => expect(read(html)).toBe('auto'));

    it('does not turn back while somebody writes foreign names into it', () => {
        expect(read('HTML هي لغة Adobe Photoshop', true)).toBe('rtl');
        expect(read('Translate: أين المكتبة؟ Then write two sentences about your own school.', true)).toBe('auto');
    });
});
