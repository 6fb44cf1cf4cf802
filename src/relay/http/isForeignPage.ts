/** A page in place of an answer is from somebody in between, such as a hotel's sign-in: the relay hasn't heard a thing. */
export const isForeignPage = (text: string) => text.trimStart().startsWith('<')
