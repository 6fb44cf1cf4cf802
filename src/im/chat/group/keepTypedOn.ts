import type { KeptForm } from '../../data/KeptForm.ts'

/** After the relay has taken a text: what was typed on meanwhile is kept, as a change to that one. */
export function keepTypedOn(draft: KeptForm, sent: string) {
  const { text } = draft.read()
  draft.write(typeof text === 'string' && text !== sent ? { text, base: sent.trim() } : {})
}
