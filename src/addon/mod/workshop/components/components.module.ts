import { AddonModWorkshopIndexComponent } from './index/index';

/** What templates of sites may show of workshops. */
export const AddonModWorkshopComponentsModule = [AddonModWorkshopIndexComponent] as const;
