// What only sites with plugins of their own need. It is large, so it is fetched when the first template or script comes.
export * from './account-guard';
export * from './script-services';
export * from './template-compiler';
