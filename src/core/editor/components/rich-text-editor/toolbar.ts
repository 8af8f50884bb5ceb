import { ChangeDetectionStrategy, Component, inject, input, NgZone, OnDestroy, OnInit, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';

import { CoreEditorStyle, formats, getStylesAtCaret, runCommand } from '../../classes/commands';

/** The buttons above a text that is being written. */
@Component({
    selector: 'core-editor-toolbar',
    templateUrl: './toolbar.html',
    styleUrl: './toolbar.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, TranslatePipe],
})
export class CoreEditorToolbarComponent implements OnInit, OnDestroy {
    readonly area = input.required<HTMLElement>();
    /** Whether the text is shown as people see it, and not as its source. */
    readonly isRich = input(true);
    readonly sourceToggled = output<void>();

    protected readonly formats = formats;
    /** The styles of the place where the user writes. */
    protected readonly toolbarStyles = signal<ReadonlySet<CoreEditorStyle>>(new Set());

    private readonly zone = inject(NgZone);

    ngOnInit(): void {
        // It comes with every key.
        this.zone.runOutsideAngular(() => document.addEventListener('selectionchange', this.updateToolbarStyles));
    }

    ngOnDestroy(): void {
        document.removeEventListener('selectionchange', this.updateToolbarStyles);
    }

    protected apply(style: CoreEditorStyle): void {
        this.area().focus();
        runCommand(style, this.toolbarStyles().has(style));
        this.updateToolbarStyles();
    }

    private readonly updateToolbarStyles = (): void => {
        const styles = getStylesAtCaret(this.area());
        const shown = this.toolbarStyles();
        if (styles.size !== shown.size || [...styles].some((style) => !shown.has(style))) {
            this.toolbarStyles.set(styles);
        }
    };
}
