import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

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
        const place = searched ? text.toLocaleLowerCase().indexOf(searched.toLocaleLowerCase()) : -1;
        if (place < 0) {
            return [{ text, isFound: false }];
        }
        const before = text.slice(0, place);
        const end = place + searched.length;

        return [
            { text: before.length > LEAD ? `…${before.slice(-LEAD)}` : before, isFound: false },
            { text: text.slice(place, end), isFound: true },
            { text: text.slice(end), isFound: false },
        ];
    });
}
