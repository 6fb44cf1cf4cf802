/*
 * Renders the textarea that takes the phone's typing and ties a RemoteImeBridge to it while it is
 * mounted. The bridge turns changes of the field into inputs for send, and reports whether a
 * composition is running, which picks the hint below the field.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useRemoteTr } from '../../../remoteTr.ts'
import type { RemoteInput } from '../../protocol/remoteInput.ts'
import { remoteFieldMark, resetRemoteField } from '../remoteField.ts'
import { RemoteImeBridge } from './RemoteImeBridge.ts'
import styles from './SoftKeyboard.module.css'

interface Props {
  platform: string | undefined
  send: (input: RemoteInput) => void
  connected: boolean
  releaseVersion: number
}

/** Out of sight: it has the focus, and with it the phone's keyboard. */
export function RemoteTextField({ platform, send, connected, releaseVersion }: Props) {
  const tr = useRemoteTr()
  const field = useRef<HTMLTextAreaElement>(null)
  const [composing, setComposing] = useState(false)
  // Read through effect events, so that the bridge sees the current props without being built
  // anew; a new one would empty the field in the middle of typing.
  const canType = useEffectEvent(() => connected)
  const remotePlatform = useEffectEvent(() => platform)

  // It ends before the field goes, whatever a browser then does with what is half composed.
  useLayoutEffect(() => {
    const bridge = new RemoteImeBridge(field.current!, {
      send,
      enabled: () => canType(),
      onComposing: setComposing,
      platform: () => remotePlatform(),
    })
    return () => bridge.dispose()
  }, [send])

  // Layout effects run first, so the bridge already listens when this resets the field on mount.
  useEffect(() => {
    resetRemoteField(field.current!)
  }, [platform, releaseVersion])

  // A field without focus can't keep the phone's keyboard up for a computer that takes no input.
  useEffect(() => {
    if (!connected) field.current?.blur()
  }, [connected])

  return (
    <div className={styles.typing}>
      <textarea
        ref={field}
        {...remoteFieldMark}
        rows={1}
        disabled={!connected}
        aria-label={tr('电脑远程输入')}
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="off"
        spellCheck={false}
        inputMode="text"
        enterKeyHint="enter"
      />
      <p aria-live="polite">
        {composing ? tr('输入法组合中…') : tr('文字确认后直接输入电脑，可使用键盘语音输入')}
      </p>
    </div>
  )
}
