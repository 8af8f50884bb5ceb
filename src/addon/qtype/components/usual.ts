// Most pages ask questions of several of these types: one file brings them all.
export * from './calculated';
export * from './description';
export * from './gaps';
export * from './match';
export * from './multichoice';
export * from './shortanswer';
