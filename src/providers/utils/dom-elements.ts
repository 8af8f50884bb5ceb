import { KeyValueChanges, SimpleChange } from '@angular/core';

/** The input types that take typed text, and so open the on-screen keyboard. */
const INPUT_SUPPORT_KEYBOARD = [
    'date',
    'datetime',
    'datetime-local',
    'email',
    'month',
    'number',
    'password',
    'search',
    'tel',
    'text',
    'time',
    'url',
    'week',
];

/** Which boxes around an element's own count, for `getElementMeasure`. */
export interface CoreMeasureSurround {
    padding: boolean;
    margin: boolean;
    border: boolean;
}

export function getComputedStyleMeasure(style: CSSStyleDeclaration, property: string): number {
    return parseInt(style[property as 'width'], 10) || 0;
}

/** Width or height of an element in pixels, with the boxes around it, or without them for an inner measure. */
export function getElementMeasure(element: HTMLElement, getWidth: boolean, use: CoreMeasureSurround, inner: boolean): number {
    const measureNow = () =>
        getWidth
            ? element.offsetWidth || (element as HTMLImageElement).width || element.clientWidth || 0
            : element.offsetHeight || (element as HTMLImageElement).height || element.clientHeight || 0;
    const style = getComputedStyle(element);

    let measure = measureNow();
    if (measure <= 0 && style.display === '') {
        element.style.display = 'inline-block';
        measure = measureNow();
        element.style.display = '';
    }

    const sides = getWidth ? ['Left', 'Right'] : ['Top', 'Bottom'];
    const surround = sides
        .flatMap((side) => [
            use.padding ? `padding${side}` : '',
            use.margin ? `margin${side}` : '',
            use.border ? `border${side}Width` : '',
        ])
        .reduce((sum, property) => sum + (property ? getComputedStyleMeasure(style, property) : 0), 0);

    return inner ? Math.max(measure - surround, 0) : measure + surround;
}

/** A size for a style: a bare number is pixels, nothing stays empty, anything else ("50%", "auto") is left as it is. */
export function formatPixelsSize(size: string | number | null | undefined): string {
    if (typeof size === 'number') {
        return Number.isFinite(size) ? `${size}px` : '';
    }
    const text = size?.trim() ?? '';

    return /^-?\d+(?:\.\d+)?$/.test(text) ? `${parseFloat(text)}px` : text;
}

/** Where an element stands inside the nearest ancestor with the class, or inside the page's content. */
export function getElementXY(
    container: HTMLElement,
    selector: string | undefined,
    positionParentClass: string,
): [number, number] | null {
    const isPositionParent = (element: Element) =>
        element.classList.contains(positionParentClass) || element.tagName === 'ION-CONTENT';
    let element = selector ? container.querySelector<HTMLElement>(selector) : container;
    if (!element) {
        return null;
    }

    let left = 0;
    let top = 0;
    while (element) {
        left += element.offsetLeft - element.scrollLeft + element.clientLeft;
        top += element.offsetTop - element.scrollTop + element.clientTop;

        const offsetParent = element.offsetParent as HTMLElement | null;
        let parent: HTMLElement | null = element.parentElement;
        while (parent && parent !== offsetParent && !isPositionParent(parent)) {
            parent = parent.parentElement;
        }
        element = parent && parent === offsetParent && !isPositionParent(parent) ? offsetParent : null;
    }

    return [left, top];
}

export function isElementOutsideOfScreen(scrollElement: HTMLElement, element: HTMLElement): boolean {
    const { top, bottom } = element.getBoundingClientRect();
    const middle = Math.round((top + bottom) / 2);

    return middle > window.innerHeight || middle < scrollElement.getBoundingClientRect().top;
}

/** Looks every tenth of a second, for ten seconds; then fails with nothing. */
export function waitElementToExist<T extends Element>(findFunction: () => T | null | undefined): Promise<T> {
    return new Promise((resolve, reject) => {
        let triesLeft = 100;
        const interval = setInterval(() => {
            const element = findFunction();
            if (element) {
                clearInterval(interval);
                resolve(element);
            } else if (--triesLeft === 0) {
                clearInterval(interval);
                reject();
            }
        }, 100);
    });
}

/** Whether focusing the element opens the on-screen keyboard. */
export function supportsInputKeyboard(element: HTMLElement | null | undefined): boolean {
    return (
        !!element &&
        ((element.tagName === 'INPUT' && INPUT_SUPPORT_KEYBOARD.includes((element as HTMLInputElement).type)) ||
            element.tagName === 'TEXTAREA' ||
            element.isContentEditable === true)
    );
}

/** The values of a form's controls by name. Buttons and choices that are not taken have none. */
export function getDataFromForm(form: HTMLFormElement | null | undefined): Record<string, string | boolean> {
    const data: Record<string, string | boolean> = {};

    for (const element of form?.elements ?? []) {
        const { name, type, value, checked } = element as HTMLInputElement;
        const hasValue = !['BUTTON', 'FIELDSET', 'OBJECT'].includes(element.tagName) && type !== 'submit';
        // The toolkit's own boxes are seen by forms as hidden fields.
        const box = type === 'hidden' ? element.closest<HTMLIonCheckboxElement>('ion-checkbox, ion-toggle') : undefined;
        if (name && hasValue && (type === 'checkbox' || box)) {
            data[name] = box ? box.checked : checked;
        } else if (name && hasValue && (type !== 'radio' || checked)) {
            data[name] = value;
        }
    }

    return data;
}

/** What `ngOnChanges` of a component made at run time expects, from what a key-value differ found. */
export function createChangesFromKeyValueDiff(changes: KeyValueChanges<string, unknown>): Record<string, SimpleChange> {
    const result: Record<string, SimpleChange> = {};

    changes.forEachAddedItem((item) => (result[item.key] = new SimpleChange(item.previousValue, item.currentValue, true)));
    changes.forEachChangedItem((item) => (result[item.key] = new SimpleChange(item.previousValue, item.currentValue, false)));
    changes.forEachRemovedItem((item) => (result[item.key] = new SimpleChange(item.previousValue, item.currentValue, false)));

    return result;
}
