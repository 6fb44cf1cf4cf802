import { type ReactNode, useSyncExternalStore } from 'react'
import { Avatar, IconFace } from '#ui/kit/Avatar.tsx'
import { agentAvatars } from './AgentAvatarStore.ts'
import { isAvatarPicture, pngOrJpegDataUrl } from './avatarPicture.ts'

interface Props {
  name: string
  /** An emoji, or a picture as a data URL. */
  avatar: string | undefined
  size?: number
  /** Stands in for a picture, instead of the emoji or the letter. */
  fallback?: ReactNode
}

/** The face of an AI colleague. */
export function AgentAvatar({ name, avatar, size, fallback }: Props) {
  const sign = avatar && !/^data:image/i.test(avatar) ? avatar : undefined
  return (
    <Avatar
      name={name || '·'}
      size={size}
      squared
      picture={isAvatarPicture(avatar) ? avatar : undefined}
      sign={sign}
      fallback={fallback}
    />
  )
}

/** The face of a computer's assistant: a PNG or JPEG, else a robot. */
export const AssistantAvatar = ({ name, avatar, size = 48 }: Omit<Props, 'fallback'>) => (
  <AgentAvatar
    name={name}
    avatar={pngOrJpegDataUrl(avatar)}
    size={size}
    fallback={<IconFace icon="robot" size={size} />}
  />
)

/** A colleague's last known avatar; the component is redrawn when that changes. */
export function useColleagueAvatar(colleagueId = '') {
  const store = agentAvatars()
  const subscribe = (listener: () => void) => store.watch(colleagueId, listener)
  return useSyncExternalStore(subscribe, () => store.of(colleagueId))
}
