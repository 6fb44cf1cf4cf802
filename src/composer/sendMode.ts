/*
 * Remembers in a key-value store whether Enter sends, and lets React components render by it. A
 * change is stored first and announced after, so a listener that reads at once finds the new
 * value.
 */
import { useSyncExternalStore } from 'react'
import { keyValue, watchKeyValue } from '#platform/keyValue.ts'
import { emit, listen } from '#shared/events.ts'

const enterSendsKey = 'tovra.im.enterSends'

/** Whether the Enter key sends, as the user chose for all composers; unless they did, it does. */
const readEnterSends = () => keyValue.get(enterSendsKey) !== '0'

export function setEnterSends(on: boolean) {
  keyValue.set(enterSendsKey, on ? '1' : '0')
  emit('tovra:send-mode')
}

function subscribe(listener: () => void) {
  const stopHere = listen('tovra:send-mode', listener)
  const stopElsewhere = watchKeyValue(listener)
  return () => {
    stopHere()
    stopElsewhere()
  }
}

export const useEnterSends = () => useSyncExternalStore(subscribe, readEnterSends)

type KeyPress = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'isComposing'>

/**
 * Either sign of composing is enough to hold the message back, since Enter may just be accepting
 * an input method's suggestion.
 */
export const isSendKey = (
  enterSends: boolean,
  { key, shiftKey, isComposing }: KeyPress,
  composing: boolean,
) => enterSends && key === 'Enter' && !shiftKey && !composing && !isComposing
