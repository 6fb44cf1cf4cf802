import { contactsFor } from '#people/contacts/Contacts.ts'
import { useController } from '#relay/useController.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import { rowKind } from '../rows/rowKind.ts'
import type { ThreadItem } from './threadItems.ts'

/** The id of the message at which the Tab key comes into the thread: the last one that somebody wrote. */
export function useKeyEntry(items: readonly ThreadItem[]): string | undefined {
  const { ctl, messaging } = useIm()
  const conv = useConv()
  return useStore(useController(ctl, contactsFor), ({ blocked }) => {
    const isSpoken = ({ message }: ThreadItem) => {
      const isBlocked = blocked.has(normalizeAccount(message.sender))
      return rowKind(message, { conv, me: messaging.signIn.me, isBlocked }) === 'message'
    }
    return items.findLast(isSpoken)?.message.id
  })
}
