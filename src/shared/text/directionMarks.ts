import { filledText } from '../records.ts'

const marks = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g

/** Without marks that turn letters around: with them "exe.pdf" can be the name of a program. */
export const withoutDirectionMarks = (text: string) => text.replace(marks, '')

/** The name of a person, a group or a file as somebody else has given it; nothing when it is empty. */
export const givenName = (value: unknown) =>
  typeof value === 'string' ? filledText(withoutDirectionMarks(value)) : undefined
