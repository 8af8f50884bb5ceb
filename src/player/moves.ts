/** Events of the player's window around the end of a package that goes on in another window: it has not come to its end. */
export const MOVES = 'quenlark-moves';
export const MOVED = 'quenlark-moved';
