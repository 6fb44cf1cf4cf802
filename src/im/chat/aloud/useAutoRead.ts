import { useContext, useEffect } from 'react'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { imAutoReadFlag } from '#shared/voice/readAloud.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { autoReadImMessage } from '#voice/speech/speaker.ts'
import { useIm } from '../../Im.ts'
import { useThread, useVisit } from '../ChatContext.ts'
import { AutoReadEngine, type HearableChat } from './AutoReadEngine.ts'

/** Reads aloud what others write into the open chat for as long as it is in sight, if the user wants that. */
export function useAutoRead() {
  const { ctl, messaging } = useIm()
  const { layers, selection } = useVisit()
  const thread = useThread()
  const isShown = useContext(PaneActiveContext)
  useEffect(() => {
    if (!isShown) return
    let isInFront = document.visibilityState === 'visible'

    function hearable(): HearableChat | undefined {
      const isCovered = layers.snapshot().open.length > 0 || selection.snapshot().seqs !== undefined
      if (!isInFront || isCovered || !imAutoReadFlag.get()) return undefined
      return {
        conv: thread.conv,
        me: messaging.signIn.me,
        messages: thread.snapshot().rows,
        latest: Math.max(thread.lastServerSeq, messaging.chats.find(thread.conv)?.lastSeq ?? 0),
        blocked: contactsFor(ctl).snapshot().blocked,
      }
    }

    const engine = new AutoReadEngine(hearable, autoReadImMessage)
    const ended = new AbortController()
    const { signal } = ended
    const look = (isSeen: boolean) => {
      isInFront = isSeen
      engine.update()
    }
    const lookAgain = () => look(document.visibilityState === 'visible')
    window.addEventListener('blur', () => look(false), { signal })
    window.addEventListener('focus', lookAgain, { signal })
    document.addEventListener('visibilitychange', lookAgain, { signal })
    const stops = [
      ctl.onIm((event) => engine.hint(event)),
      ...[thread, layers, selection, imAutoReadFlag].map((store) => store.subscribe(engine.update)),
    ]
    engine.update()
    return () => {
      for (const stop of stops) stop()
      ended.abort()
      engine.stop()
    }
  }, [ctl, messaging, layers, selection, thread, isShown])
}
