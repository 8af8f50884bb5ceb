/*
 * Injects markup, scripts and a base element into the running page and checks that the content
 * security policy refuses them. Whatever does run adds its name to a shared list, and refused
 * directives are collected from violation events.
 */
import { expect, test } from '@playwright/test';

declare const state: { ran: string[]; refused: Set<string> };

test('a script that got into the page stays dead', async ({ page }) => {
    await page.goto('/');
    await expect(page.getByRole('button', { name: 'Skip' })).toBeVisible();
    const address = page.url();

    await page.evaluate(() => {
        Object.assign(window, { state: { ran: [], refused: new Set() } });
        document.addEventListener('securitypolicyviolation', ({ effectiveDirective }) => state.refused.add(effectiveDirective));
        const place = document.body.appendChild(document.createElement('div'));
        place.innerHTML = `
            <img src="data:," onerror="state.ran.push('handler')">
            <iframe srcdoc="<script>parent.state.ran.push('frame')</script>"></iframe>
            <iframe src="javascript:parent.state.ran.push('address')"></iframe>
            <object data="data:text/html,object"></object>`;
        // Scripts set through innerHTML never run, policy or not, so these are built as elements.
        place.append(
            Object.assign(document.createElement('script'), { textContent: `state.ran.push('element')` }),
            Object.assign(document.createElement('script'), { src: `data:text/javascript,state.ran.push('foreign')` }),
        );
        document.head.prepend(Object.assign(document.createElement('base'), { href: 'https://elsewhere.example/' }));
    });

    await expect
        .poll(() => page.evaluate(() => [...state.refused].sort()))
        .toEqual(['base-uri', 'object-src', 'script-src-attr', 'script-src-elem']);
    // The names of scripts that ran are spread in behind the address, so a single one breaks the
    // equality, as does a changed base address.
    expect(await page.evaluate(() => [document.baseURI, ...state.ran])).toEqual([address]);
});
