/*
 * Counts the delegations that the user hasn't cleared and shows the number in a chip that opens
 * the sheet. The rows come from the controller's store, what was cleared from the shared
 * seenDelegations, and a change in either counts anew.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { counted } from '#shared/text/translate.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { delegationStoreFor } from './DelegationStore.ts'
import { DelegationsSheet } from './DelegationsSheet.tsx'
import { isDelegationActive } from './delegation.ts'
import { justFinished, notCleared, seenDelegations } from './SeenDelegations.ts'

const minuteMs = 60_000

/** Tells how many tasks colleagues have in hand, or have just finished, and leads to them. */
export function DelegationPill({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const store = useController(ctl, delegationStoreFor)
  const rows = useStore(store, (view) => view.rows)
  const seen = useStore(seenDelegations)
  const reading = useOver()
  const active = notCleared(rows, seen).filter(isDelegationActive).length
  // With 3 uncleared rows of which 2 are active, one has finished. Only then is the minute clock
  // asked to run, as what counts as just finished depends on the time.
  const hasFinished = notCleared(rows, seen).length > active
  const finished = justFinished(rows, seen, useNow(minuteMs, hasFinished)).length
  // Active ones take precedence and the two are never added: 2 active and 1 finished shows 2, 0
  // and 1 shows 1 with the check icon.
  const count = active || finished
  // The sheet stands outside the condition on count, so it isn't torn down when the last row stops
  // counting while the user reads.
  return (
    <>
      {count > 0 && (
        <Chip
          icon={active > 0 ? 'send' : 'check'}
          aria-haspopup="dialog"
          title={tr('查看委派进度')}
          onClick={() => reading.open(true)}
        >
          {counted(count, tr(active > 0 ? '件委派在办' : '件委派刚结束'))}
        </Chip>
      )}
      <Opened over={reading}>{(_, close) => <DelegationsSheet store={store} close={close} />}</Opened>
    </>
  )
}
