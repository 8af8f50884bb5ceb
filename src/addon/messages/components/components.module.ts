import { AddonMessagesConfirmedContactsComponent } from './confirmed-contacts/confirmed-contacts';
import { AddonMessagesContactRequestsComponent } from './contact-requests/contact-requests';
import { AddonMessagesContactsComponent } from './contacts/contacts';
import { AddonMessagesDiscussionsComponent } from './discussions/discussions';

// The compiler imports the members from where it finds the list.
export * from './confirmed-contacts/confirmed-contacts';
export * from './contact-requests/contact-requests';
export * from './contacts/contacts';
export * from './discussions/discussions';

/** The lists of messaging that templates of sites may show. */
export const AddonMessagesComponentsModule = [
    AddonMessagesConfirmedContactsComponent,
    AddonMessagesContactRequestsComponent,
    AddonMessagesContactsComponent,
    AddonMessagesDiscussionsComponent,
] as const;
