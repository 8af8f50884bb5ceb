export * from './contacts.ts';
export * from './conversations.ts';
export * from './notifications.ts';
export * from './older.ts';
export * from './preferences.ts';
export * from './search.ts';
export * from './sending.ts';
