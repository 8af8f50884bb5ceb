import { ChangeDetectionStrategy, Component, computed, effect, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';

import { fetchOnce, keepTrying } from '@singletons/fetch-once';
import { readFlag } from '@singletons/flag';

import { currentIconName, getIconPicture } from './icon-names';

/** Most sites never name an icon of the font, so nobody else pays for it. */
const loadFont = fetchOnce(() =>
    keepTrying(async () => {
        const link = document.createElement('link');
        link.rel = 'stylesheet';
        link.href = 'assets/font-awesome/css/font-awesome.min.css';
        document.head.append(link);
        try {
            await new Promise((resolve, reject) => Object.assign(link, { onload: resolve, onerror: reject }));
            await document.fonts.load('1em FontAwesome');
        } catch (error) {
            // Browsers ask for a sheet, or a font, only once.
            link.remove();
            throw error;
        }
    }),
);

/** An icon of the toolkit's set or, for a name beginning with "fa-", of the icon font that sites name icons from. */
@Component({
    selector: 'core-icon',
    template: `
        @if (isFont()) {
            <span [class]="'fa ' + current()" aria-hidden="true"></span>
        } @else if (src()) {
            <ion-icon [src]="src()" aria-hidden="true" />
        }
    `,
    styles: `
        :host {
            display: inline-block;
            position: relative;
            line-height: 1;
            flex-shrink: 0;
        }

        ion-icon {
            display: block;
        }

        .fa {
            font-size: 1em;
        }

        :host(.fixed-width) {
            width: 1.2857em;
            text-align: center;
        }

        :host(.slashed)::after {
            content: '';
            position: absolute;
            inset: 0;
            background: linear-gradient(
                to top right,
                transparent calc(50% - 0.12em),
                var(--ion-background-color) calc(50% - 0.12em) calc(50% - 0.04em),
                currentcolor calc(50% - 0.04em) calc(50% + 0.05em),
                transparent calc(50% + 0.05em)
            );
        }

        :host(.flip:dir(rtl)) {
            transform: scaleX(-1);
        }
    `,
    host: {
        '[attr.role]': 'label() ? "img" : null',
        '[attr.aria-label]': 'label() || null',
        '[attr.aria-hidden]': 'label() ? null : true',
        '[class.slashed]': 'slash()',
        '[class.flip]': 'flipRtl()',
        '[class.fixed-width]': 'fixedWidth()',
        '[style.color]': 'color() ? "var(--ion-color-" + color() + ")" : null',
    },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonIcon],
})
export class CoreIconComponent {
    readonly name = input<string | undefined>('');
    readonly color = input<string>();
    readonly label = input<string>();
    readonly slash = input(false, { transform: readFlag });
    readonly flipRtl = input(false, { transform: readFlag });
    readonly fixedWidth = input(false, { alias: 'fixed-width', transform: readFlag });

    protected readonly current = computed(() => currentIconName(this.name() ?? ''));
    protected readonly isFont = computed(() => this.current().startsWith('fa-'));
    protected readonly src = computed(() => getIconPicture(this.name() ?? ''));

    constructor() {
        effect(() => {
            if (this.isFont()) {
                void loadFont();
            }
        });
    }
}
