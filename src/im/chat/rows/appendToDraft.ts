import type { ChatVisit } from '../ChatVisit.ts'

/** Adds to what is being written, with a blank between unless the draft ends in one or in one of `joints`. */
export function joinedDraft(draft: string, text: string, joints = '') {
  if (!draft.trim()) return text
  const isApart = /\s$/.test(draft) || joints.includes(draft.at(-1)!)
  return isApart ? draft + text : `${draft} ${text}`
}

export function appendToDraft({ composer, field }: ChatVisit, text: string) {
  composer.write(joinedDraft(composer.snapshot().text, text))
  field.current?.focus({ preventScroll: true })
}

export const mentionInDraft = ({ composer }: ChatVisit, name: string) =>
  composer.write(joinedDraft(composer.snapshot().text, `@${name} `, '@'))
