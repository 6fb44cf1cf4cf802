import type { StreamEventOf } from '#shared/transcript/liveRun.ts'
import { imagesOf, type SessionMessage, visibleText } from '#shared/transcript/sessionMessages.ts'

/** Puts a message that was sent into a running turn where the computer has it; nothing when that isn't known. */
export function spliceUserInserted(
  messages: readonly SessionMessage[],
  { message, before }: StreamEventOf<'user-inserted'>,
  fallbackBeforeId?: string,
): readonly SessionMessage[] | undefined {
  if (!before || messages.some(({ id }) => id === message.id)) return undefined
  if (!visibleText(message) && imagesOf(message).length === 0) return undefined
  const placeOf = (wanted: string | undefined) => messages.findIndex(({ id }) => id === wanted)
  const place = placeOf(before) < 0 ? placeOf(fallbackBeforeId) : placeOf(before)
  return place < 0 ? undefined : [...messages.slice(0, place), message, ...messages.slice(place)]
}
