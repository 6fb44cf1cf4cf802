/*
 * Draws one delegation in the list with its colleague, state, task and note, and offers to end the
 * tracking while it is active. The row's data comes in as props; staleness and the progress of
 * closing are read from the store, where they are kept by id.
 */
import { SteadyAction } from '#agent/tasks/EndAction.tsx'
import { useTr } from '#i18n/locale.ts'
import { splitImFileRefs } from '#shared/transcript/attachments/attachments.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { DelegationState } from './DelegationState.tsx'
import type { DelegationStore } from './DelegationStore.ts'
import { type Delegation, isDelegationActive } from './delegation.ts'
import { delegationRecordView } from './delegationStatus.ts'
import styles from './delegations.module.css'
import { MarkBody } from './marks/MarkBody.tsx'

interface Props {
  store: DelegationStore
  row: Delegation
  now: number
  /** It has ended since the user last looked. */
  isFresh: boolean
  /** Tells one arrangement of the rows from another. */
  order: string
}

export function DelegationRow({ store, row, now, isFresh, order }: Props) {
  const tr = useTr()
  // Still passed to delegationRecordView, as it may shape the rest of the view; only the resulting
  // stale mark is then overwritten, which is why the override comes after the spread.
  const isStale = useStore(store, (view) => view.isStale)
  const { colleagueName, colleagueTitle, note, task } = row
  // The task is cut down to its body, without the file references that splitImFileRefs separates
  // from it.
  return (
    <li className={styles.row}>
      <Avatar name={colleagueName || '·'} size={30} squared />
      <div className={styles.words}>
        <p className={styles.who}>
          <bdi className={styles.name}>{colleagueName}</bdi>
          {colleagueTitle && <bdi className={styles.title}>{colleagueTitle}</bdi>}
          {isFresh && <Tag tone="ai">{tr('刚结束')}</Tag>}
        </p>
        {/* That nothing new can be read is said once, above the rows. */}
        <DelegationState view={{ ...delegationRecordView(row, now, isStale), stale: false }} />
        <div>
          <MarkBody text={splitImFileRefs(task).body} />
        </div>
        {note && (
          <div className={styles.said}>
            <MarkBody text={note} />
          </div>
        )}
        {isDelegationActive(row) && <EndTracking store={store} id={row.id} order={order} />}
      </div>
    </li>
  )
}

/**
 * Asks for confirmation and has the store end the tracking of one delegation, showing its progress
 * and a failure.
 */
function EndTracking({ store, id, order }: Pick<Props, 'order' | 'store'> & { id: string }) {
  const tr = useTr()
  // Both states come from sets in the store instead of local state, so they hold even if the row
  // is mounted anew.
  const isClosing = useStore(store, ({ closing }) => closing.has(id))
  const hasFailed = useStore(store, ({ notClosed }) => notClosed.has(id))
  const confirm = useConfirm()
  // Handed to closeTracking uncalled, so the store decides when to put the question. The message
  // makes clear that the colleague's work goes on.
  const isAgreed = () =>
    confirm({
      title: tr('结束跟踪'),
      message: tr('只结束这条委派的等待与跟踪，不会撤回已送达任务，也不会停止同事正在做的其他工作'),
      confirmText: tr('结束跟踪'),
    })
  // The failure stands below the button, which remains there for another attempt.
  return (
    <>
      <SteadyAction order={order}>
        <Button size="small" busy={isClosing} onClick={() => void store.closeTracking(id, isAgreed)}>
          {tr(isClosing ? '正在结束跟踪…' : '结束跟踪')}
        </Button>
      </SteadyAction>
      {hasFailed && (
        <p role="alert" className={styles.failure}>
          {tr('结束跟踪失败，请稍后重试')}
        </p>
      )}
    </>
  )
}
