import { useEffect, useRef, useState } from 'react'
import { type AccountController, sameSignIn, signInKey } from '#relay/http/signIn.ts'
import { isAiConsentDeclined } from '#shared/account/AiConsentStore.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { voiceTranscripts } from './heardVoices.ts'
import { transcribeChatVoice } from './transcribeChatVoice.ts'

/** What is being written down. It is paid for, so a message that was left and is seen again waits for the same. */
const running = new Map<string, Promise<string>>()

async function writeDown(ctl: AccountController, fileId: string, name: string) {
  const isSame = sameSignIn(ctl)
  const text = await transcribeChatVoice(ctl, fileId, name, isSame)
  if (isSame()) voiceTranscripts.set(fileId, { text, open: true })
  return text
}

/** What is said in a voice message: written down at the first press, folded and unfolded by the next ones. */
export function useVoiceTranscript(ctl: AccountController, fileId: string, name: string) {
  const key = `${signInKey(ctl)} ${fileId}`
  const [transcript, setTranscript] = useState(() => voiceTranscripts.get(fileId))
  const [isBusy, setIsBusy] = useState(() => running.has(key))
  const [error, setError] = useState<string>()
  const isHere = useRef(false)

  const follow = async (work: Promise<string>) => {
    try {
      setTranscript({ text: await work, open: true })
    } catch (failure) {
      if (!isAiConsentDeclined(failure)) setError((failure as Error).message)
    }
    setIsBusy(false)
  }
  useEffect(() => {
    isHere.current = true
    const work = running.get(key)
    if (work) void follow(work)
    return () => {
      isHere.current = false
    }
  }, [])

  const begin = async () => {
    await aiConsentStore.ensure('first-use')
    if (!isHere.current) return ''
    const work = running.get(key) ?? writeDown(ctl, fileId, name).finally(() => running.delete(key))
    running.set(key, work)
    return work
  }
  const toggle = () => {
    if (isBusy) return
    if (transcript) {
      const next = { ...transcript, open: !transcript.open }
      voiceTranscripts.set(fileId, next)
      return setTranscript(next)
    }
    setIsBusy(true)
    setError(undefined)
    void follow(begin())
  }
  return { transcript, isBusy, error, toggle }
}
