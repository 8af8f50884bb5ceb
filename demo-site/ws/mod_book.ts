import { listFiles } from '../activities.ts';
import type { Part } from '../parts.ts';

export const part: Part = { contents: listFiles };
