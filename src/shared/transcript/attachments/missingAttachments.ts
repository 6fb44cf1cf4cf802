/*
 * Lists the attachments that a text doesn't name yet, one a line with their kind. A name counts
 * only at the end of a line, after "] ". PhraseTree matches forwards from a place, so names and
 * lines are both reversed, and one walk along each line tries all names at once.
 */
import { PhraseTree } from '#shared/text/phraseTree.ts'
import { attachmentDisplayName, imVideoRefId } from './attachments.ts'
import { isImageName, isVideoName, type KindLabel } from './chatFile.ts'

/**
 * Turns single UTF-16 units, which breaks an emoji apart, but turning twice restores it.
 */
const reversed = (text: string) => text.split('').reverse().join('')

/** Names the attachments that no line of the text names already. */
export function missingAttachmentLines(text: string, refs: readonly string[], kindLabel: KindLabel): string {
  if (!refs.length) return ''
  const named = namesAtLineEnds(text, refs.map(attachmentDisplayName))
  return refs
    .filter((ref) => !named.has(attachmentDisplayName(ref)))
    .map((ref) => `[${kindLabel(kindOf(ref))}] ${attachmentDisplayName(ref)}`)
    .join('\n')
}

function kindOf(ref: string) {
  const name = attachmentDisplayName(ref)
  if (imVideoRefId(ref) || isVideoName(name)) return 'video'
  return isImageName(name) ? 'image' : 'file'
}

/** Which of the names end a line after "] ". */
function namesAtLineEnds(text: string, names: readonly string[]): Set<string> {
  const endings = new PhraseTree(names.map((name) => reversed(`] ${name}`)))
  const found = new Set<string>()
  for (const line of text.split('\n')) {
    for (const ending of endings.startingAt(reversed(line.trimEnd()), 0)) found.add(reversed(ending).slice(2))
  }
  return found
}
