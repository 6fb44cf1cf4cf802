/** On a picture of it nobody could read a word. */
export class TooLongAnswer extends Error {}
