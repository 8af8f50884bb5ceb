import { Service } from '@angular/core';

/** Gives scripts of sites what the app does with the files of a folder. */
@Service()
export class AddonModFolderHelperProvider {}
