import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreFilesComponent } from '@components/files/files';
import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCommentsCommentsComponent } from '@core/comments/components/comments/comments';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreRatingAggregateComponent } from '@core/rating/components/aggregate/aggregate';
import { CoreRatingRateComponent } from '@core/rating/components/rate/rate';
import { CoreTagListComponent } from '@core/tag/components/list/list';
import { CoreTagProvider } from '@core/tag/providers/tag';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CorePageContent } from '@navigation/page-content';
import { CoreScreen } from '@navigation/screen';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModGlossaryProvider } from '../../providers/glossary';
import type { AddonModGlossaryEntryAnswer, AddonModGlossaryGlossary } from '../../providers/records';

/** An entry, and the glossary that it stands in. */
interface Content extends AddonModGlossaryEntryAnswer {
    /** Absent if it cannot be read. */
    glossary?: AddonModGlossaryGlossary;
}

/** The looks of a glossary in which entries say who wrote them, and when. */
const WITH_AUTHOR = ['fullwithauthor', 'encyclopedia'];
const WITH_DATE = [...WITH_AUTHOR, 'fullwithoutauthor'];

/** What a glossary says about one word. */
@Component({
    selector: 'page-addon-mod-glossary-entry',
    templateUrl: './entry.html',
    styleUrl: './entry.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCommentsCommentsComponent,
        CoreFilesComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CorePageComponent,
        CoreRatingAggregateComponent,
        CoreRatingRateComponent,
        CoreTagListComponent,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        NgTemplateOutlet,
        TranslatePipe,
    ],
})
export class AddonModGlossaryEntryPage implements OnInit {
    readonly courseId = input.required({ transform: Number });
    readonly entryId = input.required({ transform: Number });
    /** What the list has of it, which shows at once. */
    readonly known = input<Content>();

    private readonly comments = inject(CoreCommentsProvider);
    private readonly glossaries = inject(AddonModGlossaryProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    protected readonly component = AddonModGlossaryProvider.COMPONENT;
    protected readonly content = new CorePageContent<Content>(
        () => this.read(),
        'addon.mod_glossary.errorloadingentry',
        () => this.invalidate(),
    );
    protected readonly hasTags = inject(CoreTagProvider).areTagsAvailableInSite();
    protected readonly hasComments = !this.comments.areCommentsDisabledInSite();
    protected readonly showsAuthor = computed(() => this.hasLook(WITH_AUTHOR));
    protected readonly showsDate = computed(() => this.hasLook(WITH_DATE));
    protected readonly author = computed(() => {
        const { userid, userfullname, userpictureurl } = this.content.value()!.entry;

        return { id: userid, fullname: userfullname ?? '', profileimageurl: userpictureurl };
    });

    async ngOnInit(): Promise<void> {
        const known = this.known();
        if (known) {
            this.content.value.set(known);
            this.content.isLoaded.set(true);
        }
        await this.content.load();
        const { entry, glossary } = this.content.value() ?? {};
        if (entry && glossary && !this.content.loadError()) {
            await this.glossaries.logEntryView(entry.id, glossary.id, glossary.name, this.siteId).catch(() => undefined);
        }
    }

    private async read(): Promise<Content> {
        const answer = await this.glossaries.getEntry(this.entryId(), { siteId: this.siteId });
        const glossary = await this.glossaries.records
            .find(this.courseId(), 'id', answer.entry.glossaryid, { siteId: this.siteId })
            .catch((error) => {
                const known = this.content.value()?.glossary;
                if (!known) {
                    this.screen.showError(error, 'addon.mod_glossary.errorloadingentry');
                }

                return known;
            });

        return { ...answer, glossary };
    }

    private async invalidate(): Promise<void> {
        const { glossary } = this.content.value() ?? {};
        if (glossary?.allowcomments) {
            await this.comments.refreshCounters(
                {
                    contextLevel: 'module',
                    instanceId: glossary.coursemodule,
                    component: 'mod_glossary',
                    itemId: this.entryId(),
                    area: 'glossary_entry',
                },
                this.siteId,
            );
        }
        await this.glossaries.invalidateEntry(this.entryId(), this.siteId);
    }

    private hasLook(looks: string[]): boolean {
        return looks.includes(this.content.value()?.glossary?.displayformat ?? '');
    }
}
