import { type SessionMessage, visibleText } from '#shared/transcript/sessionMessages.ts'

const firstPaintMessageCap = 6
/** Characters that fill a phone's screen. */
const screenful = 1000

/** How many of the last messages are seen first. Drawing only these shows a conversation at once, however long it is. */
export function firstScreenCount(messages: readonly SessionMessage[]) {
  const last = messages.slice(-firstPaintMessageCap)
  let length = 0
  const first = last.findLastIndex((message) => {
    length += visibleText(message).length
    return length >= screenful
  })
  return last.length - Math.max(0, first)
}
