import { lastSegment } from '#shared/files/paths.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

/**
 * The last message that names a file. An assistant draws a chart anew under its old name, and whoever is shown it again
 * expects the new one.
 */
export function editionOf(
  { run, transcript }: Pick<ConversationCoordinator, 'run' | 'transcript'>,
  path: string,
): string | undefined {
  const name = lastSegment(path)
  const beingWritten = run
    .snapshot()
    .live?.blocks.flatMap((block) =>
      block.kind === 'text' && block.text.includes(name) ? (block.messageId ?? []) : [],
    )
  const isNamedIn = ({ content }: SessionMessage) =>
    content.some((part) => part.type === 'text' && part.text.includes(name))
  return beingWritten?.at(-1) ?? transcript.snapshot().messages.findLast(isNamedIn)?.id
}
