/*
 * One row that turns the computer's sound on or off and tells its state, put together from the
 * session's snapshot and the store of the desktop's sound.
 */
import { Row } from '#ui/kit/Row.tsx'
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../../remoteTr.ts'
import { canInput, type OpenDesktop } from '../OpenDesktop.ts'

/** Plays or mutes what is heard on the computer. */
export function SoundRow({ desktop }: { desktop: OpenDesktop }) {
  const tr = useRemoteTr()
  const { snapshot } = useStore(desktop)
  const { hasStream, failed } = useStore(desktop.sound)
  // Without a stream the reported state doesn't count: the row says that sound is unavailable and
  // is disabled.
  const state = hasStream ? snapshot.systemAudio : undefined
  // Starting counts as playing, so a press meanwhile mutes.
  const plays = state === 'starting' || state === 'playing'
  const text = () => {
    if (!state) return '系统声音不可用'
    // Unlike a missing stream, this state leaves the row open to a press, which asks for sound
    // again.
    if (state === 'unavailable') return '系统声音不可用，点击重试'
    return plays ? '静音系统声音' : '播放系统声音'
  }
  return (
    <Row
      icon={plays ? 'speaker' : 'speakerOff'}
      title={tr(text())}
      note={failed && tr('播放失败，请再次点击播放。')}
      leads="nowhere"
      selected={plays}
      disabled={!state || !canInput(snapshot)}
      onClick={() => desktop.sound.toggle(plays)}
    />
  )
}
