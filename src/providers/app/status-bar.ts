import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { DeviceInformation } from '@device/information';
import { DeviceStatusBar } from '@device/status-bar';

/** Colours the device's status bar as the edition wants it. */
@Service()
export class CoreStatusBar {
    private readonly statusBar = inject(DeviceStatusBar);
    private readonly system = inject(DeviceInformation);

    private readonly isIOS = this.system.shell === 'phone' && this.system.system === 'ios';
    private readonly isAndroid = this.system.shell === 'phone' && this.system.system === 'android';

    setColor(): void {
        const colors = this.findColors();
        if (colors) {
            this.apply(colors.background, colors.lightText);
        } else if (this.isAndroid) {
            this.statusBar.styleLightContent();
        } else {
            this.statusBar.styleDefault();
        }
    }

    /** Applies the colour for sites with a style sheet of their own. */
    resetColor(): void {
        const { statusbarbgremotetheme, statusbarlighttextremotetheme } = CoreConfigConstants;
        if (typeof statusbarbgremotetheme === 'string' && this.findColors()) {
            this.apply(statusbarbgremotetheme, statusbarlighttextremotetheme);
        }
    }

    private findColors(): { background: string; lightText?: boolean } | undefined {
        const config = CoreConfigConstants;
        if (typeof config.statusbarbgios === 'string' && this.isIOS) {
            return { background: config.statusbarbgios, lightText: config.statusbarlighttextios };
        }
        if (typeof config.statusbarbgandroid === 'string' && this.isAndroid) {
            return { background: config.statusbarbgandroid, lightText: config.statusbarlighttextandroid };
        }
        if (typeof config.statusbarbg === 'string') {
            return { background: config.statusbarbg, lightText: config.statusbarlighttext };
        }

        return undefined;
    }

    private apply(background: string, lightText?: boolean): void {
        if (this.isIOS) {
            this.statusBar.overlaysWebView(false);
        }
        this.statusBar.backgroundColorByHexString(background);
        if (lightText) {
            this.statusBar.styleLightContent();
        } else {
            this.statusBar.styleDefault();
        }
    }
}
