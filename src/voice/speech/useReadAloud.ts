import { useEffect, useState } from 'react'
import { tr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import { cleanTextForSpeech } from './speakableText.ts'
import { readAloud, readAloudStore } from './speaker.ts'

const errorShownMs = 4000
/** Enough of a long message to find a word in it. */
const glance = 300

const isSpeakable = (text: string) =>
  cleanTextForSpeech(text.slice(0, glance)) !== '' || cleanTextForSpeech(text) !== ''

interface ReadAloudControl {
  state: 'idle' | 'loading' | 'playing' | 'buffering'
  /** There is nothing in the text to read. */
  disabled: boolean
  error: string | undefined
  toggle: () => void
}

/** Reads a text and tells how that goes. */
export function useReadAloud(text: string): ReadAloudControl {
  const state = useStore(readAloudStore, ({ current }) => (current?.text === text ? current.state : 'idle'))
  const [error, setError] = useState<string>()
  useEffect(() => {
    if (error === undefined) return
    const timer = setTimeout(() => setError(undefined), errorShownMs)
    return () => clearTimeout(timer)
  }, [error])
  const toggle = () => {
    setError(undefined)
    readAloud(text).catch((failure: Error) => setError(tr(failure.message)))
  }
  return { state, disabled: !isSpeakable(text), error, toggle }
}
