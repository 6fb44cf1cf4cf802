import type { TranscriptPart } from './messages.ts'

/** A part whose text the computer left out is not an empty one. */
const isEmptyNativeReasoning = (part: TranscriptPart) =>
  part.type === 'reasoning' &&
  part.native === 'reasoning_content' &&
  part.text === '' &&
  !part.signature &&
  !part.redactedData &&
  !part.lean

/** Drops reasoning without content and joins the texts that it split. */
export function mergeEmptyReasoning<Part extends TranscriptPart>(parts: readonly Part[]): readonly Part[] {
  if (!parts.some(isEmptyNativeReasoning)) return parts
  const kept: Part[] = []
  let joins = false
  for (const part of parts) {
    if (isEmptyNativeReasoning(part)) {
      joins = true
      continue
    }
    const last = kept.at(-1)
    const isSplitText = last?.type === 'text' && part.type === 'text' && !last.hidden === !part.hidden
    if (joins && isSplitText)
      kept[kept.length - 1] = { ...last, text: `${last.text ?? ''}${part.text ?? ''}` }
    else kept.push(part)
    joins = false
  }
  return kept
}

/** What people see of a tool's answer. */
export const toolOutputText = <Text>(result: { content: Text; displayContent?: Text | null }): Text =>
  result.displayContent ?? result.content
