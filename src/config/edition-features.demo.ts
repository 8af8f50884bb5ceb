import { CoreExamplesModule } from '@core/examples/examples.module';

/** Features that only this edition has. */
export const editionFeatures = [CoreExamplesModule];
