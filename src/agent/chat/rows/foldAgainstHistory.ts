import type { LiveRun, LiveRunBlock } from '#shared/transcript/liveRun.ts'
import type { ReasoningPart, SessionMessage, TextPart } from '#shared/transcript/sessionMessages.ts'

/** A block with a name that it keeps while others come and go around it. */
export interface KeyedBlock {
  key: string
  block: LiveRunBlock
}

/** What the history doesn't show of a run yet, and the messages in which the run is ahead of it. */
export interface FoldedRun {
  blocks: KeyedBlock[]
  ahead: ReadonlyMap<string, SessionMessage>
}

export const keyedBlocks = (runId: string, blocks: readonly LiveRunBlock[]): KeyedBlock[] =>
  blocks.map((block, at) => ({ key: keyOf(block, `${runId}:${at}`), block }))

function keyOf(block: LiveRunBlock, place: string) {
  if (block.kind === 'tool') return `tool:${block.tool.id}`
  return block.kind === 'user' || block.kind === 'note' ? `sent:${block.id}` : place
}

export function foldAgainstHistory(
  { blocks, messageIds = [], currentMessageStart }: LiveRun,
  runId: string,
  messages: readonly SessionMessage[],
  { hasFusion = false } = {},
): FoldedRun {
  const byId = new Map(messages.map((message) => [message.id, message]))
  const finished = finishedTools(messages)
  const ahead = new Map<string, SessionMessage>()
  const written = messageIds.flatMap((id) => byId.get(id) ?? [])
  const newest = messageIds.findLastIndex((id) => byId.get(id)?.role === 'assistant')
  /** Messages of the run that the history has whole, be they loaded or further up. */
  const past = new Set<string | undefined>(messageIds.slice(0, Math.max(0, newest)))

  const isMissing = ({ block }: KeyedBlock) => {
    if ('messageId' in block && past.has(block.messageId)) return false
    if (block.kind === 'tool') return !finished.has(block.tool.id)
    if (block.kind === 'fusion') return !hasFusion
    if (block.kind !== 'text' && block.kind !== 'reasoning') return true
    const { messageId } = block
    const stored = messageId === undefined ? onlyMatch(written, block) : byId.get(messageId)
    if (!stored) return true
    const message = ahead.get(stored.id) ?? stored
    if (message.content.some((part) => isSpoken(part, block) && part.text.startsWith(block.text)))
      return false
    const grown = withText(message, block)
    if (grown) ahead.set(stored.id, grown)
    // What the run has gone on from is whole in the history, even if a part of it got lost on its way here.
    return !grown && (messageId === undefined || block === blocks.at(-1))
  }
  const missing = keyedBlocks(runId, blocks).filter(isMissing)
  const begun = byId.get(currentMessageStart?.id ?? '')
  if (begun)
    ahead.set(begun.id, { ...(ahead.get(begun.id) ?? begun), live: { growing: isIn(begun, blocks.at(-1)) } })
  return { blocks: missing, ahead }
}

const isIn = ({ id }: SessionMessage, block: LiveRunBlock | undefined) =>
  (block?.kind === 'text' || block?.kind === 'reasoning') && block.messageId === id

type SpokenBlock = Extract<LiveRunBlock, { kind: 'text' | 'reasoning' }>
type Part = SessionMessage['content'][number]

const isSpoken = (part: Part, { kind }: SpokenBlock): part is TextPart | ReasoningPart => part.type === kind

export const finishedTools = (messages: readonly SessionMessage[]) =>
  new Set(
    messages.flatMap(({ content }) =>
      content.flatMap((part) => (part.type === 'tool_result' ? part.toolUseId : [])),
    ),
  )

/** The one reply with such a text, for blocks that don't name theirs. */
function onlyMatch(messages: readonly SessionMessage[], block: SpokenBlock) {
  const { text } = block
  if (!text) return undefined
  const isMatch = (part: Part) =>
    isSpoken(part, block) && (part.text.startsWith(text) || text.startsWith(part.text))
  const matches = messages.filter(({ role, content }) => role === 'assistant' && content.some(isMatch))
  return matches.length === 1 ? matches[0] : undefined
}

/** The message with the longer text of the block in place of its beginning. */
function withText(message: SessionMessage, block: SpokenBlock): SessionMessage | undefined {
  const isBeginning = (part: Part) => isSpoken(part, block) && block.text.startsWith(part.text)
  const at = message.content.findIndex(isBeginning)
  if (at < 0) return undefined
  const grown = { ...message.content[at], text: block.text, lean: undefined } as Part
  return { ...message, content: message.content.map((part, i) => (i === at ? grown : part)) }
}
