import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

import { escapeForRegex } from '@providers/utils/text-functions';

/** How much of a line stands before what was found, so that it can be seen at the end of a narrow one. */
const LEAD = 24;

/** A line of plain text, with the words marked that were searched for. */
@Component({
    selector: 'addon-messages-marked-text',
    template: `
        @for (part of parts(); track $index) {
            @if (part.isFound) {
                <mark class="matchtext">{{ part.text }}</mark>
            } @else {
                <span>{{ part.text }}</span>
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AddonMessagesMarkedTextComponent {
    readonly text = input.required<string>();
    readonly searched = input('');

    protected readonly parts = computed(() => {
        const text = this.text();
        const searched = this.searched().trim();
        const found = searched ? new RegExp(escapeForRegex(searched), 'i').exec(text) : null;
        if (!found) {
            return [{ text, isFound: false }];
        }
        const before = text.slice(0, found.index);
        // An emoji takes two places, and half of one is none.
        const lead = before.slice(-LEAD).replace(/^[\uDC00-\uDFFF]/, '');

        return [
            { text: before.length > LEAD ? `…${lead}` : before, isFound: false },
            { text: found[0], isFound: true },
            { text: text.slice(found.index + found[0].length), isFound: false },
        ];
    });
}
