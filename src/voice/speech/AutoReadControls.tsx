/*
 * Two controls, a header button and a settings row, turn automatic reading on or off for this
 * device. The scope picks both the flag and its label. Both controls go through one hook, so a
 * change made in either shows in the other as soon as the flag tells its subscribers.
 */
import { useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { autoReadFlag, imAutoReadFlag } from '#shared/voice/readAloud.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Switch } from '#ui/kit/Switch.tsx'

interface Props {
  /** Messages of chats, or replies of the assistant. */
  scope?: 'ai' | 'im'
}

const flags = { ai: autoReadFlag, im: imAutoReadFlag }
const labels = { ai: '自动播报', im: '消息自动播报' }

function useAutoReadFlag(scope: 'ai' | 'im') {
  const flag = flags[scope]
  // Subscribe, get and set are handed over without their object, so a flag's methods must not
  // depend on this.
  return [useSyncExternalStore(flag.subscribe, flag.get), flag.set] as const
}

/** Switches it in the header of a conversation. */
export function AutoReadToggle({ scope = 'ai' }: Props) {
  const tr = useTr()
  const [isOn, set] = useAutoReadFlag(scope)
  return (
    <IconButton
      icon={isOn ? 'speaker' : 'speakerOff'}
      label={tr(labels[scope])}
      title={tr(isOn ? '关闭自动播报（仅此设备）' : '开启自动播报（仅此设备）')}
      aria-pressed={isOn}
      onClick={() => set(!isOn)}
    />
  )
}

/** Switches reading aloud in a list of settings. */
export function AutoReadSwitchRow({ scope = 'ai' }: Props) {
  const tr = useTr()
  const [isOn, set] = useAutoReadFlag(scope)
  return (
    <Row
      title={tr(labels[scope])}
      note={tr('所有聊天，仅此设备')}
      control={<Switch checked={isOn} onChange={set} />}
    />
  )
}
