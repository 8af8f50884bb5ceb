import { inject, Service } from '@angular/core';

import { PopoverController } from '@navigation/toolkit-overlays';
import type { CoreTooltips } from '@providers/utils/tooltips';

import { CoreBSTooltipComponent } from './bs-tooltip';

/** Shows tooltips of texts in popovers. */
@Service()
export class CoreBSTooltips implements CoreTooltips {
    private readonly popovers = inject(PopoverController);

    async show(event: Event, content: string, isHtml: boolean): Promise<void> {
        const popover = await this.popovers.create({
            component: CoreBSTooltipComponent,
            componentProps: { content, html: isHtml },
            event,
        });
        await popover.present();
    }
}
