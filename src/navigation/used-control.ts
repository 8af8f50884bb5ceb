const CONTROL = 'a[href], button, input, select, textarea, summary, [tabindex], [contenteditable="true"]';
const TYPING = 'textarea, [contenteditable="true"], input:not([type=checkbox], [type=radio], [type=button], [type=submit])';
/** Parts of the toolkit that hold a control in their shadow. */
const HOSTS = 'ion-button, ion-fab-button, ion-item';
/** Parts of a page that do not go on in each other. */
const AREA = 'ion-content, ion-header, ion-footer';

const getHost = (control: Element) => (control.getRootNode() as ShadowRoot).host ?? control;

const findControls = (area: Element) =>
    [...area.querySelectorAll<HTMLElement>(`${CONTROL}, ${HOSTS}, iframe`)]
        .flatMap((element) => (element.shadowRoot ? [...element.shadowRoot.querySelectorAll<HTMLElement>(CONTROL)] : element))
        .filter(({ tabIndex }) => tabIndex >= 0);

const isUsable = (control: HTMLElement) =>
    control.getClientRects().length > 0 && !control.matches(':disabled') && !getHost(control).closest('[inert]');

export const isControl = (element: Element): boolean => element.matches(CONTROL);

export const isField = (control: Element): boolean => control.matches(TYPING);

/** A control that somebody has used, and where to go on from it. */
export class CoreUsedControl {
    private readonly area: Element;
    /** The controls that stood around it then. */
    private readonly around: HTMLElement[];

    constructor(
        readonly element: HTMLElement,
        readonly page: Element,
        /** Whether it was pressed with a key or by a screen reader, or stands in the place of what was. */
        readonly isPressed: boolean,
    ) {
        this.area = getHost(element).closest(AREA) ?? page;
        this.around = isPressed ? findControls(this.area) : [];
    }

    isUsable(): boolean {
        return isUsable(this.element);
    }

    /** The control itself, or what stands in its place by now. Nothing while that is still to come. */
    findPlace(): HTMLElement | undefined {
        const { area, around, element } = this;
        if (isUsable(element)) {
            return element;
        }
        const before = around.slice(0, around.indexOf(element)).findLast(isUsable);
        if (element.getClientRects().length) {
            // It has sent what stood in the field before it. All others are at work.
            return (before as HTMLInputElement | undefined)?.value === '' && isField(before!) ? before : undefined;
        }
        if (!around.some(isUsable) || area.querySelector('[aria-busy="true"]')) {
            return undefined;
        }
        const controls = findControls(area);
        const place = controls.slice(controls.indexOf(before!) + 1).find(isUsable) ?? before!;

        // A form that has opened there gives the focus to one of its fields.
        return isField(place) && !around.includes(place) ? undefined : place;
    }
}
