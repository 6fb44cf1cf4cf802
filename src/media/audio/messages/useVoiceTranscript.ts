import { useEffect, useRef, useState } from 'react'
import type { SignedIn } from '#files/relay/chatFiles.ts'
import { isAiConsentDeclined } from '#shared/account/AiConsentStore.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { voiceTranscripts } from './heardVoices.ts'
import { transcribeChatVoice } from './transcribeChatVoice.ts'

/** What is said in a voice message: written down at the first press, folded and unfolded by the next ones. */
export function useVoiceTranscript(ctl: SignedIn, fileId: string, name: string) {
  const [transcript, setTranscript] = useState(() => voiceTranscripts.get(fileId))
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string>()
  const isHere = useRef(false)
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])

  const show = (text: string, open: boolean) => {
    voiceTranscripts.set(fileId, { text, open })
    setTranscript({ text, open })
  }
  const toggle = async () => {
    if (isBusy) return
    if (transcript) return show(transcript.text, !transcript.open)
    setIsBusy(true)
    setError(undefined)
    try {
      await aiConsentStore.ensure('first-use')
      if (isHere.current) show(await transcribeChatVoice(ctl, fileId, name), true)
    } catch (failure) {
      if (!isAiConsentDeclined(failure)) setError((failure as Error).message)
    }
    setIsBusy(false)
  }
  return { transcript, isBusy, error, toggle }
}
