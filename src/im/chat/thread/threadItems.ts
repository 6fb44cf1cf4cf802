import { fileKindOf, parseFileBody } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { imageStacks } from '#shared/media/imageStacks.ts'

export interface ThreadItem {
  message: ImMessage
  /** Here begins what the user hadn't read when the chat was opened. */
  isFirstUnread: boolean
  /** Pictures that lie in one stack with the message, which is the first of them. */
  stack?: readonly ImMessage[] | undefined
}

interface Shown {
  /** The index from which on messages are drawn. */
  start: number
  firstUnread?: number | undefined
  /** The stacks of pictures that the user has unfolded; `all` while each picture must be in sight. */
  openStacks: ReadonlySet<string> | 'all'
}

/** What is drawn. Notes that something was withdrawn aren't, nor is what lies below in a stack. */
export function threadItems(
  rows: readonly ImMessage[],
  { firstUnread, openStacks, start }: Shown,
): ThreadItem[] {
  const isUnread = (row?: ImMessage) =>
    row !== undefined && firstUnread !== undefined && row.seq >= firstUnread
  const first = startOfBatch(rows, start)
  const drawn = rows.slice(first).filter(isDrawn)
  const { heads, hidden } = imageStacks(drawn.map(asPicture), {
    forceOpen: openStacks === 'all',
    expanded: openStacks === 'all' ? new Set() : openStacks,
  })
  let previous = rows.slice(0, first).findLast(isDrawn)
  return drawn.flatMap((message, at) => {
    if (hidden.has(at)) return []
    const stack = heads.get(at)?.map((index) => drawn[index]!)
    // Before the first loaded message there may be unread ones that aren't loaded.
    const isFirstUnread = previous ? isUnread(message) && !isUnread(previous) : message.seq === firstUnread
    const item = { message, isFirstUnread }
    previous = message
    return stack ? { ...item, stack: sameStack(stack) } : item
  })
}

const isDrawn = ({ type }: ImMessage) => type !== 'revoke'

const batches = new WeakMap<ImMessage, { batchId: string | undefined }>()

/** Reading a message's body takes long, and it never changes. */
function asPicture(message: ImMessage) {
  const known = batches.get(message) ?? { batchId: batchOf(message) }
  batches.set(message, known)
  return { isImage: known.batchId !== undefined, batchId: known.batchId, sender: message.sender }
}

function batchOf({ body, type }: ImMessage) {
  const file = type === 'file' ? parseFileBody(body) : undefined
  return file && fileKindOf(file) === 'image' ? file.batch?.id : undefined
}

/** No stack is cut in two. */
function startOfBatch(rows: readonly ImMessage[], start: number) {
  const batchAt = (at: number) => rows[at] && asPicture(rows[at]).batchId
  let first = start
  while (batchAt(first) && batchAt(first - 1) === batchAt(first)) first--
  return first
}

const stacks = new WeakMap<ImMessage, readonly ImMessage[]>()

/** The same object while it holds the same pictures, so that nothing draws it again. */
function sameStack(stack: readonly ImMessage[]) {
  const known = stacks.get(stack[0]!)
  if (known?.length === stack.length && known.every((message, at) => message === stack[at])) return known
  stacks.set(stack[0]!, stack)
  return stack
}
