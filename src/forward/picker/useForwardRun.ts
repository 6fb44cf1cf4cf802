import { useEffect, useRef, useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { showToast } from '#ui/layers/toast.ts'
import { useForwarding } from '../ledger/useForwarding.ts'
import { useIsOpen } from '../useIsOpen.ts'
import { readForwardRecents } from './recents.ts'
import { type RecipientTarget, targetsByKey } from './recipients.ts'
import type { Recipients } from './useRecipients.ts'

const outcomeMs = 3500

/** What a sheet that sends to chosen recipients has from when it is opened. */
export function useForwardRun(ctl: MultiNodeController, { me, sections }: Recipients) {
  const forwarding = useForwarding(ctl)
  const [recents] = useState(() => readForwardRecents(me))
  const [busy, setBusy] = useState('')
  const [trouble, setTrouble] = useState('')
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
    trouble,
    isOpen,
    begin(targets: readonly RecipientTarget[]) {
      setTrouble('')
      forwarding.begin(targets.map(({ name }) => name))
    },
    tellSuccess: (text: string) => void showToast(text, outcomeMs),
    /** Stays in the sheet, where all of it can be read, until the next try. */
    tellTrouble: (text: string) => void (isOpen() ? setTrouble(text) : showToast(text, outcomeMs)),
    /** Also in the middle of a run, during which a computer may go. */
    isListed: ({ key }: RecipientTarget) => listed.current.has(key),
  }
}
