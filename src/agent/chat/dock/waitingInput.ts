import type { LiveRunBlock } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'

/** What the tool was given whose call waits for the user's leave; nothing where it may be one of several calls. */
export function waitingInput(
  toolName: string | undefined,
  messages: readonly SessionMessage[],
  blocks: readonly LiveRunBlock[] = [],
): string | undefined {
  const done = new Set<string>()
  const calls = new Map<string, { name: string; input: object }>()
  for (const block of blocks) {
    if (block.kind !== 'tool') continue
    if (block.tool.done) done.add(block.tool.id)
    calls.set(block.tool.id, block.tool)
  }
  // What a run before this one left unfinished waits for nobody.
  const at = messages.findLastIndex(
    ({ role, insertedMidRun, content }) =>
      (role === 'user' && !insertedMidRun) || content.some(({ type }) => type === 'tool_use'),
  )
  for (const part of messages.slice(Math.max(0, at)).flatMap(({ content }) => content)) {
    if (part.type === 'tool_use') calls.set(part.id, part)
    if (part.type === 'tool_result') done.add(part.toolUseId)
  }
  const waiting = [...calls].filter(([id, { name }]) => !done.has(id) && (!toolName || name === toolName))
  const [only, another] = waiting.map(([, { input }]) => input)
  return only && !another && Object.keys(only).length > 0 ? JSON.stringify(only, null, 2) : undefined
}
