import { leaveKeysToInputMethod } from './input-method';

it('Return and Escape reach the app unless they only end a word, as in Japanese', () => {
    leaveKeysToInputMethod();
    const field = document.createElement('input');
    document.body.append(field);
    const reached: string[] = [];
    field.addEventListener('keydown', ({ key }) => reached.push(key));
    document.addEventListener('keydown', ({ key }) => reached.push(key), { once: true });
    const press = (init: KeyboardEventInit) => {
        reached.length = 0;
        field.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, ...init }));

        return reached;
    };

    for (const key of ['Enter', 'Escape']) {
        expect(press({ key, keyCode: 229, isComposing: true })).toEqual([]);
        expect(press({ key, keyCode: 229 })).toEqual([]);
    }
    // "Next" on the keyboard of a phone, which is still at the word.
    expect(press({ key: 'Enter', keyCode: 13, isComposing: true })).toEqual(['Enter', 'Enter']);
    expect(press({ key: 'Escape' })).toEqual(['Escape']);
    field.remove();
});
