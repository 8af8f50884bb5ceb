/** What the posts of the long discussion say: as long as people's answers are. */
export const postText = (index: number): string =>
    `${index + 1}. I looked under the third stone from the steps, as you said, and there it was. ` +
    'It did not run away, so I put the stone back. On Saturday I shall look again, and bring the magnifying glass.';
