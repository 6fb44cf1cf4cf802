/** U+0000 to U+001F and U+007F. */
export const hasControlCharacter = (text: string) => /(?![\u0080-\u009f])\p{Cc}/u.test(text)
