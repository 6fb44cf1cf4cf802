/*
 * Ties an `AutoReadEngine` to the open chat for as long as the component is there. Relay events
 * arrive as hints, while changes of the thread, the setting, the attended chat or the window's
 * focus only make the engine look again through `hearable`.
 */
import { useEffect } from 'react'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { imAutoReadFlag } from '#shared/voice/readAloud.ts'
import { autoReadImMessage } from '#voice/speech/speaker.ts'
import { useIm } from '../../Im.ts'
import { useThread } from '../ChatContext.ts'
import { AutoReadEngine, type HearableChat } from './AutoReadEngine.ts'

/** Reads aloud what others write into the open chat for as long as the user follows it, if they want that. */
export function useAutoRead() {
  const { ctl, messaging } = useIm()
  const thread = useThread()
  useEffect(() => {
    const { chats, openChat, signIn } = messaging
    let isInFront = document.visibilityState === 'visible'

    // `latest` takes whichever is further, the thread or the list: with 40 and 42, everything up
    // to 42 counts as old.
    function hearable(): HearableChat | undefined {
      if (!isInFront || openChat.followed !== thread || !imAutoReadFlag.get()) return undefined
      return {
        conv: thread.conv,
        me: signIn.me,
        messages: thread.snapshot().rows,
        latest: Math.max(thread.lastServerSeq, chats.find(thread.conv)?.lastSeq ?? 0),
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
    // A window can lose the focus and still be visible, so `blur` counts as looking away without
    // asking for the visibility.
    window.addEventListener('blur', () => look(false), { signal })
    window.addEventListener('focus', lookAgain, { signal })
    document.addEventListener('visibilitychange', lookAgain, { signal })
    const stops = [
      ctl.onIm((event) => engine.hint(event)),
      openChat.attended.add(engine.update),
      ...[thread, imAutoReadFlag].map((store) => store.subscribe(engine.update)),
    ]
    // Marks the end of the history now. Left to the first hint, it could already include the
    // message hinted at.
    engine.update()
    return () => {
      // The subscriptions go before the engine stops, or a late event could start it again.
      for (const stop of stops) stop()
      ended.abort()
      engine.stop()
    }
  }, [ctl, messaging, thread])
}
