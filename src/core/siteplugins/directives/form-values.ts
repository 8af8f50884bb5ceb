import type { CoreDomUtilsProvider } from '@providers/utils/dom';

/**
 * What is in the form that an element names. The one on the element's own page comes first: the same template may be open on a page
 * below.
 */
export function readNamedForm(
    element: HTMLElement,
    name: string | undefined,
    dom: CoreDomUtilsProvider,
): Record<string, unknown> {
    if (!name) {
        return {};
    }
    // A field called "name" or "id" hides those of the form.
    const forms = [...document.forms].filter((form) => form.getAttribute('name') === name || form.getAttribute('id') === name);
    const page = element.closest('.ion-page');

    return dom.getDataFromForm(forms.find((form) => page?.contains(form)) ?? forms[0]);
}
