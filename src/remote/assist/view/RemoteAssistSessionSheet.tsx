/*
 * Shows one assistance in full and carries out its steps. `useRemoteAssistSession` supplies state
 * and `act`, the details and actions draw them, and `take` runs a step with the chosen computer
 * where one is needed. The sheet closes itself once a step has opened the friend's computer.
 */
import { useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useRemoteTr } from '../../remoteTr.ts'
import { AssistanceActions, type Step } from './AssistanceActions.tsx'
import { AssistanceDetails } from './AssistanceDetails.tsx'
import { AssistComputerPicker, useAssistComputers } from './AssistComputerPicker.tsx'
import styles from './assist.module.css'
import { useRemoteAssistSession } from './useRemoteAssistSession.ts'

interface Props {
  ctl: MultiNodeController
  id: string
  /** The chat in which it was opened. */
  conv: string
  onClose: Close
}

/** One friend's help for the other: how it stands, and what the two can do about it. */
export function RemoteAssistSessionSheet({ ctl, id, conv, onClose }: Props) {
  const tr = useRemoteTr()
  const assistance = useRemoteAssistSession(ctl, id, conv)
  const { about, act, busy, error, openError } = assistance
  /** Why a step failed, and when: it is out of date as soon as the state is another. */
  const [failure, setFailure] = useState<{ error: string | undefined; state: string | undefined }>()
  // Only an owner who was asked, and hasn't answered yet, chooses here; an owner who invited has
  // chosen already.
  const isToShare = Boolean(about?.isOpen && about.isOwner && !about.isCreator && about.state === 'pending')
  const computers = useAssistComputers(ctl, isToShare)
  // A failed step comes before a failed reading. If accepting fails while `pending` and the state
  // turns out to be `accepted`, the states differ and the failure is no longer shown.
  const problem = about?.isClosed
    ? undefined
    : ((failure?.state === about?.state ? failure?.error : undefined) ?? error ?? openError)

  const take = async (step: Step) => {
    setFailure(undefined)
    const outcome = await act(step, conv, step === 'accept' && isToShare ? computers.shared : undefined)
    if (outcome.isOpened) onClose()
    else setFailure({ error: outcome.error, state: about?.state })
  }
  // The key on the actions mounts them anew with each state, so their guard against early taps
  // starts again for the new buttons.
  return (
    <Sheet
      title={tr('开始远程协助')}
      close={onClose}
      mayClose={() => !busy}
      actions={
        <AssistanceActions
          key={error ? 'unknown' : about?.state}
          assistance={assistance}
          canAccept={!isToShare || computers.shared !== undefined}
          onStep={(step) => void take(step)}
          onClose={onClose}
        />
      }
    >
      <div className={styles.content} data-assistance={id}>
        <AssistanceDetails assistance={assistance}>
          {isToShare && <AssistComputerPicker computers={computers} disabled={busy !== undefined} />}
        </AssistanceDetails>
        {problem && <Notice tone="danger">{tr(problem)}</Notice>}
      </div>
    </Sheet>
  )
}
