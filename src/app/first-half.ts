// What the services of the first load stand on. Without an entry of its own all of it would be one script with them, and a slow phone
// can neither paint nor answer while a script runs. What is named here must not lead back to those services.
import 'spark-md5';

import '@singletons/html/cleaner';
import '@providers/utils/mimetype-table';

export { HttpClient } from '@angular/common/http';
export { DomSanitizer } from '@angular/platform-browser';
export { IonContent } from '@ionic/angular/ion-content';
export { IonItem } from '@ionic/angular/ion-item';
export { TranslateService } from '@ngx-translate/core';
