import type { LiveRunBlock } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { RetainedRun } from '../model.ts'
import { finishedTools, type KeyedBlock, keyedBlocks } from './foldAgainstHistory.ts'

/** A run that is over for this phone, with what it shows of it in place of the history. */
export interface KeptRun extends RetainedRun {
  blocks: readonly KeyedBlock[]
  messageIds: readonly string[]
}

/** Leaves to the history what that has gone on from: it is whole there, and the phone may have heard only parts. */
export function keptRun(run: RetainedRun, messages: readonly SessionMessage[]): KeptRun {
  const { blocks, messageIds = [] } = run.live
  const replies = new Set(messages.flatMap(({ id, role }) => (role === 'assistant' ? id : [])))
  const newest = messages.findLastIndex(({ id }) => replies.has(id))
  const known = messageIds.slice(0, messageIds.findLastIndex((id) => replies.has(id)) + 1)
  const past = new Set<string | undefined>(known.filter((id) => id !== messages[newest]?.id))
  const finished = finishedTools(messages.slice(0, Math.max(0, newest)))

  const isPast = (block: LiveRunBlock) =>
    (block.kind === 'tool' && finished.has(block.tool.id)) ||
    ('messageId' in block && past.has(block.messageId)) ||
    ('unread' in block && past.has(block.id))
  return {
    ...run,
    blocks: keyedBlocks(run.runId, blocks).filter(({ block }) => !isPast(block)),
    messageIds: messageIds.filter((id) => !past.has(id)),
  }
}
