import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

import { CoreComponentsModule } from '@components/components.module';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import { CoreDirectivesModule } from '@directives/directives.module';
import { CoreSitesProvider } from '@providers/sites';

@Component({
    selector: 'page-core-examples-texts',
    template: `
        <core-header heading="Texts and files" />
        <ion-content>
            <core-style prefix=".core-examples-leaf" [css]="css" />
            <div class="core-reading">
                <core-format-text [text]="text" contextLevel="system" [contextInstanceId]="0" />
                <h2>Shortened</h2>
                <core-format-text [text]="text" [maxHeight]="110" />
            </div>
            <core-files [files]="files" component="examples" [componentId]="1" />
            <core-attachments
                [files]="attachments"
                component="examples"
                [componentId]="1"
                [maxSize]="1048576"
                [maxSubmissions]="3"
            />
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAttachmentsComponent, CoreComponentsModule, CoreDirectivesModule, CoreHeaderComponent, IonContent],
})
export class CoreExamplesTextsPage {
    private readonly site = inject(CoreSitesProvider).getCurrentSite();

    protected readonly css = '.note { padding: 12px; border-radius: 8px; background: rgba(27, 127, 75, 0.15); }';
    protected readonly text = `
        <h3>Why leaves are green</h3>
        <p>Leaves hold <b>chlorophyll</b>, which takes what it needs from red and blue light and sends the green back.
        <a href="https://example.org/">Read more</a> about it, or ask
        <a href="#" data-toggle="tooltip" title="A plant's own sugar factory">what that is</a>.</p>
        <p><img src="${this.site?.getInfo()?.userpictureurl}" alt="A picture of the site" width="120"></p>
        <div class="core-examples-leaf"><p class="note">A note in the colours of the site.</p></div>
        <table><tr><th>Light</th><th>Taken</th><th>Sent back</th></tr><tr><td>Red</td><td>most</td><td>little</td></tr>
        <tr><td>Green</td><td>little</td><td>most</td></tr></table>
        <ul><li>First comes the light.</li><li>Then comes the water.</li></ul>`;
    protected readonly files = [
        { filename: 'leaf.pdf', fileurl: `${this.site?.getURL()}/webservice/pluginfile.php/1/leaf.pdf`, filesize: 120000 },
        {
            filename: 'A very long name that a teacher gave to this worksheet about plants (final, corrected, 2nd version).docx',
            fileurl: `${this.site?.getURL()}/webservice/pluginfile.php/1/long.docx`,
            filesize: 2400000,
            timemodified: 1700000000,
        },
    ];
    protected readonly attachments = [];
}
