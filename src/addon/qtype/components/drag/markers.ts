import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    Injector,
    signal,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionRecord } from '@core/question/providers/records';

import type { CorePictureSize } from '@singletons/picture-size';
import { AddonQtypePointsBoard } from '../../classes/board';
import { AddonQtypeMarkerLayout, readMarkers } from '../../classes/drag-layouts';
import { readZone } from '../../classes/zones';
import { AddonQtypeHomesComponent } from './homes';
import { AddonQtypePictureComponent } from './picture';

/** How long a part of the picture is pointed out, in milliseconds. */
const HIGHLIGHT = 2000;

const ARROWS: Partial<Record<string, [right: number, down: number]>> = {
    ArrowLeft: [-1, 0],
    ArrowRight: [1, 0],
    ArrowUp: [0, -1],
    ArrowDown: [0, 1],
};

/** A picture, and markers to point at something in it. */
@Component({
    selector: 'addon-qtype-ddmarker',
    templateUrl: './markers.html',
    styleUrl: './markers.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonQtypeHomesComponent, AddonQtypePictureComponent, CoreQuestionTextComponent, TranslatePipe],
    host: { '[style.--picture-width]': 'size()?.width', '(keydown)': 'moveByKey($event)' },
})
export class AddonQtypeDdMarkerComponent extends CoreQuestionBaseComponent<AddonQtypeMarkerLayout> {
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly ownInjector = inject(Injector);
    protected readonly size = signal<CorePictureSize | undefined>(undefined);
    protected readonly highlighted = signal(-1);
    protected readonly board = computed(() => {
        const layout = this.layout();

        return layout && new AddonQtypePointsBoard(layout.items, layout.fields);
    });
    protected readonly zones = computed(() =>
        (this.layout()?.zones ?? []).flatMap((zone) => {
            const outline = readZone(zone);

            return outline ? { label: zone.label, ...outline } : [];
        }),
    );

    protected override read(question: CoreQuestionRecord): AddonQtypeMarkerLayout {
        return readMarkers(question);
    }

    /** A marker goes where the finger is, also where another one stands already. */
    protected tapped(event: MouseEvent): void {
        const [board, size] = [this.board()!, this.size()];
        if (this.layout()!.readOnly || !size) {
            return;
        }
        const marker =
            board.markers()[Number((event.target as Element).closest<HTMLButtonElement>('button.marker')?.value ?? -1)];
        const isHeld = marker && board.isHeld(marker.item, marker.from);
        const box = (event.currentTarget as Element).getBoundingClientRect();
        const [x, y] = [(event.clientX - box.left) / box.width, (event.clientY - box.top) / box.height];
        // Whoever uses the keyboard points at no place.
        const isPlace = event.detail > 0 && Math.min(x, y) >= 0 && Math.max(x, y) <= 1;
        if (board.held() && isPlace && !isHeld) {
            board.tapPoint(x * size.width, y * size.height);
        } else if (marker) {
            board.hold(marker.item, marker.from);
        }
    }

    /** With the arrows, for those who cannot point: in fine steps while the shift key is held. */
    protected moveByKey(event: KeyboardEvent): void {
        const [board, size, direction] = [this.board(), this.size(), ARROWS[event.key]];
        if (!board?.held() || !size || !direction || this.layout()!.readOnly) {
            return;
        }
        event.preventDefault();
        const step = event.shiftKey ? 1 : Math.max(size.width, size.height) / 40;
        board.moveHeld(direction[0] * step, direction[1] * step, size);
        const focus = () => this.element.querySelector<HTMLElement>('button.marker[aria-pressed="true"]')?.focus();
        afterNextRender(focus, { injector: this.ownInjector });
    }

    /** Points out a part of the picture by its name. */
    protected highlight(zone: number): void {
        this.highlighted.set(zone);
        setTimeout(() => this.highlighted.set(-1), HIGHLIGHT);
    }
}
