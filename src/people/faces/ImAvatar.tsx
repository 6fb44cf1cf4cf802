import { useRef, useSyncExternalStore } from 'react'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import { type FaceSource, faces } from './FaceCache.ts'

/** The picture's object URL; nothing for a letter. */
function useFace(ctl: FaceSource, username: string, cachedOnly: boolean) {
  const watch = (redraw: () => void) => faces.watch(username, { redraw, ...(!cachedOnly && { source: ctl }) })
  return useSyncExternalStore(watch, () => faces.peek(username) ?? undefined)
}

interface Props {
  ctl: FaceSource
  username: string
  /** The shown name, whose letter stands in for a picture. */
  name: string
  size?: number
  bot?: boolean
  /** Asks the relay for nothing. */
  cachedOnly?: boolean
}

/** The face of a person or a bot. */
export function ImAvatar({ ctl, username, name, size, bot, cachedOnly = false }: Props) {
  const face = useRef<HTMLElement>(null)
  // A list may have thousands of them.
  const isSeen = useSeenOnce(face)
  const picture = useFace(ctl, username, cachedOnly || !isSeen)
  return <Avatar ref={face} name={name} account={username} size={size} squared={bot} picture={picture} />
}
