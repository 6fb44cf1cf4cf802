/*
 * Offers a proposed next message while the composer is empty and the pane is active and can be
 * typed in. A NextMessage, made once per mount, holds the suggestion; follow tells it to look
 * again when the transcript, run, focus, app activity or setting changes. Its text reaches the
 * hook through useStore, and the hook hides it as soon as the draft holds anything. Accepting, by
 * Tab or by the returned function, writes the draft first and then calls writeOn for the field.
 */
import { type RefObject, useContext, useEffect, useEffectEvent, useState } from 'react'
import { type ComposerField, writeOn } from '#composer/composerText.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { isNativeApp } from '#platform/native.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { aiConsentAccepted } from '#shared/account/aiConsent.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../chat/ConversationCoordinator.ts'
import { ConversationTurn } from './ConversationTurn.ts'
import { NextMessage, SuggestionMemory } from './NextMessage.ts'
import { SuggestionClient, type SuggestionController } from './SuggestionClient.ts'
import { suggestionSettingFor } from './SuggestionSetting.ts'

const suggestionCaches = perSignIn((_: SuggestionController) => new SuggestionMemory())

interface Options {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  field: RefObject<ComposerField | null>
  /** One can write in the conversation. */
  canType: boolean
}

/** What the user may want to say next, while the composer is empty; `accept` puts it there, and so does Tab. */
export function useNextMessageSuggestion({ ctl, chat, field, canType }: Options) {
  const active = useContext(PaneActiveContext) && canType
  const [next] = useState(() => nextMessageOf(ctl, chat))
  const text = useStore(next, ({ suggestion }) => suggestion)
  // Anything in the draft counts, not just text: a quote, an attachment, a file or a place alone
  // hides the suggestion.
  const isEmpty = useStore(
    chat.draft,
    ({ text, quote, attachments, files, place }) =>
      !(text || quote || attachments.length || files?.length || place),
  )
  const suggestion = active && isEmpty ? text : undefined
  useEffect(() => {
    if (!active) return
    // Does nothing until follow has run, so a cleanup that comes before the delayed start has
    // something harmless to call.
    let unfollow = () => {}
    const cancel = betweenKeys(() => {
      unfollow = follow(next, chat, ctl)
    })
    return () => {
      cancel()
      unfollow()
    }
  }, [next, chat, ctl, active])

  const accept = () => {
    if (!suggestion) return
    chat.draft.write(suggestion)
    writeOn(field.current)
  }
  // An effect event, so the listener below runs the accept of the latest render. Tab with a
  // modifier keeps its usual meaning, Shift+Tab going back for instance, and a key that belongs to
  // text composition is left alone.
  const takeTab = useEffectEvent((event: KeyboardEvent) => {
    const isPlain = !event.shiftKey && !event.ctrlKey && !event.altKey && !event.metaKey
    if (event.key !== 'Tab' || !isPlain || isComposingKey(event)) return
    event.preventDefault()
    accept()
  })
  useEffect(() => {
    const element = field.current
    // The listener exists only while there is something to accept; otherwise Tab moves the focus
    // as it does elsewhere.
    if (!suggestion || !element) return
    const listener = (event: Event) => takeTab(event as KeyboardEvent)
    element.addEventListener('keydown', listener)
    return () => element.removeEventListener('keydown', listener)
  }, [field, suggestion])
  return { suggestion, accept }
}

function nextMessageOf(ctl: MultiNodeController, chat: ConversationCoordinator) {
  const last = new ConversationTurn(chat)
  return new NextMessage({
    client: new SuggestionClient(ctl),
    setting: suggestionSettingFor(ctl),
    memory: suggestionCaches(ctl),
    clock: systemClock,
    // Without attention or consent to AI there is no current turn, whatever the conversation
    // holds. Both are asked at each call, so a change counts from the next look on.
    current: () => (isAttended() && aiConsentAccepted() ? last.current() : undefined),
    context: (turn) => last.context(turn),
  })
}

/** Somebody looks at the app, as far as it can tell. */
const isAttended = () => document.visibilityState === 'visible' && (isNativeApp || document.hasFocus())

/** Looks again whenever the turn, the account's wish or the reader's attention may have changed. */
function follow(next: NextMessage, chat: ConversationCoordinator, ctl: MultiNodeController) {
  const setting = suggestionSettingFor(ctl)
  let { preference } = setting.snapshot()
  const stops = [
    chat.transcript.subscribe(next.look),
    chat.run.subscribe(next.look),
    onAppActiveChange(next.look),
    setting.subscribe(() => {
      const before = preference
      preference = setting.snapshot().preference
      // A first value arriving after none isn't a change of mind. Only going from a known
      // preference to another one starts over; other changes of the setting do nothing here.
      if (before && preference !== before) next.startOver()
    }),
  ]
  for (const event of ['focus', 'blur'] as const) {
    window.addEventListener(event, next.look)
    stops.push(() => window.removeEventListener(event, next.look))
  }
  // The subscriptions tell of later changes only, so the state at the start needs a look of its
  // own.
  next.look()
  return () => {
    for (const stop of stops) stop()
    next.stop()
  }
}
