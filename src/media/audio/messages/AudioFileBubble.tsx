import { type ReactNode, useState } from 'react'
import { videoStreamUrl } from '#files/relay/chatFiles.ts'
import { useTr } from '#i18n/locale.ts'
import { audioMimeOf } from '#shared/files/mediaTypes.ts'
import { AudioPlayer } from '../player/AudioPlayer.tsx'
import styles from './AudioFileBubble.module.css'
import { VoiceBubble } from './VoiceBubble.tsx'

/** A larger file isn't fetched as a whole: the relay streams it. */
const largeAudioBytes = 100 * 1024 * 1024

const playable = new Map<string, boolean>()

/** Whether this device plays files with such a name. */
export function canPlayAudioName(name: string): boolean {
  const type = audioMimeOf(name)
  if (!type) return false
  const known = playable.get(type)
  if (known !== undefined) return known
  const canPlay = new Audio().canPlayType(type) !== ''
  playable.set(type, canPlay)
  return canPlay
}

interface Props {
  ctl: Parameters<typeof VoiceBubble>[0]['ctl']
  fileId: string
  name: string
  /** In bytes. */
  size?: number
  mine?: boolean
  /** Takes its place when this device can't play it after all. */
  fallback: ReactNode
}

/** A sound file of a chat. */
export function AudioFileBubble({ ctl, fileId, name, size = 0, mine, fallback }: Props) {
  const [isUnplayable, setIsUnplayable] = useState(false)
  if (size > largeAudioBytes)
    return <AudioStreamCard name={name} load={() => videoStreamUrl(ctl, fileId)} fallback={fallback} />
  if (isUnplayable) return fallback
  return (
    <VoiceBubble
      ctl={ctl}
      fileId={fileId}
      name={name}
      durationMs={0}
      mine={mine}
      onUnplayable={() => setIsUnplayable(true)}
    />
  )
}

interface StreamProps {
  name: string
  /** The address that plays without a sign-in; it is asked for when somebody wants to hear it. */
  load: () => Promise<string | undefined>
  fallback: ReactNode
}

export function AudioStreamCard({ name, load, fallback }: StreamProps) {
  const tr = useTr()
  const [trouble, setTrouble] = useState<'missing' | 'broken'>()
  if (trouble === 'broken') return fallback
  const resolve = () => {
    setTrouble(undefined)
    return load()
  }
  return (
    <div className={styles.card}>
      <p title={name}>{name}</p>
      <AudioPlayer resolve={resolve} onUnplayable={setTrouble} />
      {trouble && <p role="alert">{tr('音频加载失败')}</p>}
    </div>
  )
}
