import { ChangeDetectionStrategy, Component, computed, inject, input, Service } from '@angular/core';
import { PopoverController } from '@ionic/angular/popover-controller';
import { TranslateService } from '@ngx-translate/core';

import { showMenu } from '@components/context-menu/show-menu';
import { CoreIconComponent } from '@components/icon/icon';

/** One of the things that can be chosen. */
export interface CoreChoice<Value> {
    text: string;
    value: Value;
    icon?: string;
    iconSlash?: boolean;
    /** Whether it is in force; leave it out where nothing is. */
    isCurrent?: boolean;
}

@Component({
    selector: 'core-choices',
    template: `
        @if (title()) {
            <h2>{{ title() }}</h2>
        }
        <div role="menu" [attr.aria-label]="title() || null">
            @for (choice of choices(); track $index) {
                <a
                    tabindex="0"
                    [attr.role]="choice.isCurrent === undefined ? 'menuitem' : 'menuitemradio'"
                    [attr.aria-checked]="choice.isCurrent ?? null"
                    (click)="choose(choice)"
                    (keydown.enter)="choose(choice)"
                    (keydown.space)="choose(choice); $event.preventDefault()"
                    (keydown.arrowDown)="focus($event, 1)"
                    (keydown.arrowUp)="focus($event, -1)"
                >
                    @if (hasIcons()) {
                        <core-icon [name]="choice.icon" [slash]="!!choice.iconSlash" fixed-width />
                    }
                    <span class="core-context-menu-text" dir="auto">{{ choice.text }}</span>
                    @if (choice.isCurrent) {
                        <core-icon name="checkmark" />
                    }
                </a>
            }
        </div>
    `,
    styleUrl: '../context-menu/context-menu-popover.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent],
})
export class CoreChoicesComponent {
    readonly title = input('');
    readonly choices = input<readonly CoreChoice<unknown>[]>([]);

    /** Whether there is one: the texts begin on one line then. */
    protected readonly hasIcons = computed(() => this.choices().some(({ icon }) => icon));

    private readonly popovers = inject(PopoverController);

    protected choose(choice: CoreChoice<unknown>): void {
        void this.popovers.dismiss(choice);
    }

    protected focus(event: Event, step: 1 | -1): void {
        const entry = event.currentTarget as HTMLElement;
        const next = step > 0 ? entry.nextElementSibling : entry.previousElementSibling;
        (next as HTMLElement | null)?.focus();
        event.preventDefault();
    }
}

/** Lets the user choose one of a few things in a menu that opens where they tapped. It costs nothing until then. */
@Service()
export class CoreChoices {
    private readonly popovers = inject(PopoverController);
    private readonly translate = inject(TranslateService);
    /** There is one at a time: a second tap comes before the menu covers what was tapped. */
    private isOpen = false;

    /** Gives nothing when the user leaves the menu without a choice. */
    async choose<Value>(event: Event, choices: readonly CoreChoice<Value>[], title = ''): Promise<Value | undefined> {
        event.preventDefault();
        event.stopPropagation();
        if (this.isOpen) {
            return undefined;
        }
        this.isOpen = true;
        try {
            const popover = await this.popovers.create({
                component: CoreChoicesComponent,
                componentProps: { choices, title },
                event,
                alignment: 'end',
                cssClass: 'core-context-menu-open',
                htmlAttributes: { role: 'dialog', 'aria-label': title || this.translate.instant('core.displayoptions') },
            });

            return (await showMenu<CoreChoice<Value>>(popover))?.value;
        } finally {
            this.isOpen = false;
        }
    }
}
