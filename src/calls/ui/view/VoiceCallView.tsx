import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { announce } from '#ui/announce.ts'
import { rememberFocus } from '#ui/layers/focusReturn.ts'
import { CallBubble } from './CallBubble.tsx'
import { CallScreen } from './CallScreen.tsx'
import { isCallOver, type VoiceCallViewProps } from './callView.ts'

/** A call on the whole page or, minimised, in a small bubble over it. One that is over is always shown in full. */
export function VoiceCallView(props: VoiceCallViewProps) {
  useFocusGivenBack()
  const isSmall = props.minimized && !isCallOver(props)
  useTold(props, isSmall)
  return createPortal(
    <div data-voice-call data-above-dialogs={isSmall || undefined}>
      {isSmall ? <CallBubble {...props} /> : <CallScreen {...props} />}
    </div>,
    document.body,
  )
}

/** Whoever doesn't look hears what is added to the notes, such as that the call is recorded. */
function useTold({ notice, note }: VoiceCallViewProps, isSmall: boolean) {
  const known = useRef<readonly string[]>([])
  const notes = [notice, note].filter(Boolean).join(' · ')
  useEffect(() => {
    if (isSmall) return
    const parts = notes.split(' · ')
    const added = parts.filter((part) => !known.current.includes(part)).join(' · ')
    known.current = parts
    if (added) announce(added)
  }, [notes, isSmall])
}

/** After the call the keyboard is where it was before, unless it is in use elsewhere. */
function useFocusGivenBack() {
  const [giveBack] = useState(() => rememberFocus())
  useLayoutEffect(
    () => () => {
      const { activeElement, body } = document
      if (activeElement === body || activeElement?.closest('[data-voice-call]')) giveBack()
    },
    [giveBack],
  )
}
