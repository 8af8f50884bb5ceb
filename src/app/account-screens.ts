// What people with an account need first: the features, and the screens on which they stand. The build puts all of it into one
// file, which the page asks for before any script has run. Some hundred small ones, each found only by reading the one before, take
// longer than all the work that they do.
/* eslint-disable app/arrows -- these pages are only loaded here, and opened by their names */
import '@core/mainmenu/pages/menu/menu';
import '@core/courses/pages/dashboard/dashboard';
import '@addon/block/myoverview/components/myoverview/myoverview';

import { keepIcons } from '@components/icon/icon-names';

import * as firstIcons from './first-icons';

keepIcons(firstIcons);

export { allFeatures } from './features.module';
