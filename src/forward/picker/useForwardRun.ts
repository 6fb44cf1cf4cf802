import { useEffect, useRef, useState } from 'react'
import { messagingFor } from '#im/data/Messaging.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Forwarding } from '../ledger/Forwarding.ts'
import { useIsOpen } from '../useIsOpen.ts'
import { readForwardRecents } from './recents.ts'
import { type RecipientTarget, targetsByKey } from './recipients.ts'
import type { Recipients } from './useRecipients.ts'

/** What a sheet that sends to chosen recipients has from when it is opened. */
export function useForwardRun(ctl: MultiNodeController, { me, sections }: Recipients) {
  const [forwarding] = useState(() => new Forwarding(messagingFor(ctl).signIn))
  const [recents] = useState(() => readForwardRecents(me))
  const [busy, setBusy] = useState('')
  const isOpen = useIsOpen()
  const listed = useRef(targetsByKey(sections))
  useEffect(() => {
    listed.current = targetsByKey(sections)
  }, [sections])
  return {
    forwarding,
    recents,
    busy,
    setBusy,
    isOpen,
    /** Also in the middle of a run, during which a computer may go. */
    isListed: ({ key }: RecipientTarget) => listed.current.has(key),
  }
}
