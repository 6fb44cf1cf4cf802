/*
 * Offers the further operations on an approval as rows of a sheet, chosen by whom it waits for,
 * whose it is and whether it is still pending. It carries out nothing itself: a row closes the
 * sheet and then calls back, with an action, a way of handing on, or a request to file again or
 * refresh.
 */
import { useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { isPending, type OaApproval } from '../approval.ts'
import type { OaApprovalAction } from '../approvalActions.ts'
import styles from './ApprovalOperations.module.css'

/** The ways to have somebody else decide too. */
export type HandingOn = Extract<OaApprovalAction, { to: string }>['kind']

/**
 * `satisfies` makes a new kind of action with a `to` fail type checking until it has a label here.
 */
export const handingOnLabels = {
  reassign: '转交',
  current: '并签（当前节点会签）',
  after: '后加签',
} satisfies Record<HandingOn, string>

interface Props {
  approval: OaApproval
  /** It waits for the user. */
  isAwaited: boolean
  /**
   * Matters only once the approval is no longer pending: then it adds the row for archiving.
   */
  isAdmin: boolean
  close: Close
  act: (action: OaApprovalAction) => void
  handOn: (kind: HandingOn) => void
  refile: () => void
  refresh: () => void
}

export function ApprovalOperations(props: Props) {
  const { approval, isAwaited, isAdmin, close, act, handOn, refile, refresh } = props
  const tr = useTr()
  // Builds a click handler and runs nothing yet. The sheet is closed first, so that a question or
  // the approver sheet which follows isn't opened while this one is still meant to be open.
  const first = (next: () => void) => () => {
    close()
    next()
  }
  const { isArchived, mine } = approval
  // Splits the rows: cancelling and urging need a pending approval, archiving and filing again one
  // that isn't. For a rejected approval somebody who isn't an admin sees just 再次发起 and 刷新.
  const isOver = !isPending(approval)
  return (
    <Sheet title={tr('审批操作')} close={close}>
      <div className={styles.rows}>
        {isAwaited &&
          (['reassign', 'current', 'after'] as const).map((kind) => (
            <Row
              key={kind}
              icon={kind === 'reassign' ? 'forward' : 'userPlus'}
              title={tr(handingOnLabels[kind])}
              leads="nowhere"
              onClick={first(() => handOn(kind))}
            />
          ))}
        {mine && !isOver && (
          <>
            <Row
              icon="undo"
              title={tr('撤销申请')}
              leads="nowhere"
              onClick={first(() => act({ kind: 'cancel' }))}
            />
            <Row
              icon="hourglass"
              title={tr('催办')}
              leads="nowhere"
              onClick={first(() => act({ kind: 'urge' }))}
            />
          </>
        )}
        {isAdmin && isOver && (
          <Row
            icon="folder"
            title={tr(isArchived ? '取消归档' : '归档')}
            leads="nowhere"
            onClick={first(() => act({ kind: 'archive', archived: !isArchived }))}
          />
        )}
        {isOver && <Row icon="copy" title={tr('再次发起')} leads="nowhere" onClick={first(refile)} />}
        <Row icon="refresh" title={tr('刷新')} leads="nowhere" onClick={first(refresh)} />
      </div>
    </Sheet>
  )
}
