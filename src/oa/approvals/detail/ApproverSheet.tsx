/*
 * Lets the user pick one member and hands the approval on to them, in the way given by `kind`. The
 * choice is stored as a finished action, which `confirm` passes to `act`; an error keeps the sheet
 * open for another try, otherwise it closes. Members and the state of their loading come from the
 * organisation, and confirming stays off until that is ready and free of errors.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { OaMemberPicker } from '#people/picker/OaMemberPicker.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import type { Organisation } from '../../Organisation.ts'
import type { OaApproval } from '../approval.ts'
import type { OaApprovalAction } from '../approvalActions.ts'
import { type HandingOn, handingOnLabels } from './ApprovalOperations.tsx'

interface Props {
  organisation: Organisation
  approval: OaApproval
  kind: HandingOn
  close: Close
  /** The answer is why it wasn't done. */
  act: (action: OaApprovalAction) => Promise<string | undefined>
}

/** Chooses who decides in the user's place, or besides. */
export function ApproverSheet({ organisation, approval, kind, close, act }: Props) {
  const tr = useTr()
  const { detail, members } = useStore(organisation)
  /** It stays the same for each try, so that it is done once. */
  const [action, setAction] = useState<OaApprovalAction & { to: string }>()
  const [sending, setSending] = useState({ isBusy: false, error: '' })
  // The approvers of the current step, whether or not they have decided yet.
  const present = approval.steps.filter(({ stepNo }) => stepNo === approval.stepNo)
  // The initiator can't be picked for any kind. `current` also leaves out those who already stand
  // in the step, so with two approvers there up to three names are missing from the picker, while
  // `after` and `reassign` hide only the initiator.
  const excluded = new Set([
    approval.initiator.username,
    ...(kind === 'current' ? present.map(({ approver }) => approver.username) : []),
  ])
  const confirm = async () => {
    if (!action) return
    setSending({ isBusy: true, error: '' })
    // Each try passes the same object. OpenApproval compares by identity, so when a try that
    // seemed to fail turns out to have arrived, the next one is answered as done and not sent
    // again.
    const error = await act(action)
    // `undefined` means there is no error to show. Busy isn't reset on this path, so the button
    // can't send again while the sheet goes away; after an error it is, and the choice remains.
    if (error === undefined) close()
    else setSending({ isBusy: false, error })
  }
  return (
    <Sheet
      title={tr(handingOnLabels[kind])}
      close={close}
      mayClose={() => !sending.isBusy}
      actions={
        <Button
          kind="primary"
          size="tall"
          busy={sending.isBusy}
          disabled={!action || !detail.isReady || detail.error !== ''}
          onClick={() => void confirm()}
        >
          {tr(sending.isBusy ? '提交中…' : '确认')}
        </Button>
      }
    >
      <OaMemberPicker
        title={tr('选择审批人')}
        members={members.filter(({ username }) => !excluded.has(username))}
        value={action ? [action.to] : []}
        limit={1}
        disabled={sending.isBusy}
        onChange={([to]) => setAction(to === undefined ? undefined : { kind, to })}
      />
      <OaErrorRetry error={detail.error} loading={detail.isLoading} retry={organisation.reloadRole} />
      {sending.error && <Notice tone="danger">{sending.error}</Notice>}
    </Sheet>
  )
}
