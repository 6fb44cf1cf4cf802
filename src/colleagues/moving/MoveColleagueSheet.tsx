/*
 * Lets the user start, follow, retry or cancel the move of a colleague to another of their
 * computers. MoveSteering supplies the stage, order, status and acting computer from which the
 * sheet derives its content; Choices and TargetFolder hold the form for a new order. In the stages
 * "idle" and "cancelled" the form is shown, and in the others the target comes from the order
 * itself. Closing is refused only while a request is pending, not for the length of the move.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import { hostDisplayName } from '#people/roster/hostPresence.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { isUnknownMethodError } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { explain } from './askComputer.ts'
import { Choices, useChoice } from './choices.ts'
import { EmptyFolderPicker } from './EmptyFolderPicker.tsx'
import { MoveSteering, type MoveValue } from './MoveSteering.ts'
import { isCommitted } from './migrationStatus.ts'
import styles from './moving.module.css'
import { ColleagueHead, Hint, PlaceLine, ReadProblem, StateOfThings, useFollowing } from './Parts.tsx'
import { TargetFolder } from './TargetFolder.ts'

interface Props {
  ctl: MultiNodeController
  colleague: AiColleague
  /** Where colleagues can live. */
  hosts: readonly HostRow[]
  onClose: Close
}

/**
 * Finds out which computer the colleague lives on now. The roster is refreshed first, because the
 * move itself changes the answer.
 */
async function homeOf(ctl: MultiNodeController, { id }: AiColleague) {
  const roster = rosterFor(ctl)
  await roster.refreshColleagueList()
  const { error, errored, rows } = roster.snapshot()
  // A failed refresh must not pass for an answer: the rows could be old, and a missing row would
  // look like a colleague that is gone.
  if (errored) throw new Error(error)
  // Undefined when the list was read and the colleague isn't in it.
  return rows.find((row) => row.id === id)?.hostId
}

/** Moves a colleague to another of the user's computers. The computers go on with it when the sheet is closed. */
export function MoveColleagueSheet({ colleague, ctl, hosts, onClose }: Props) {
  const tr = useTr()
  // Kept under 'move' and the colleague's id, apart from what is filled in for a hand-over, which
  // uses 'handover' and that record's id.
  const [choices] = useState(() => new Choices(ctl, 'move', colleague.id))
  const [target] = useState(() => new TargetFolder(ctl, choices))
  const [move] = useState(() => new MoveSteering(ctl, colleague, () => homeOf(ctl, colleague)))
  const { actionError, isBusy, readError, value } = useStore(move)
  const { acting, order, stage, status } = value
  const { cwd, hostId, ready } = useStore(target)
  // Has three cases: undefined when untouched, 'yes' when ticked, and '' when unticked. The empty
  // string matters: without it, unticking would fall back on the earlier order, which may have
  // included the files.
  const withFiles = useChoice(choices, 'includeWorkspace')
  // Who has called a move off may want the same one again.
  const includeWorkspace = withFiles === undefined ? Boolean(order?.includeWorkspace) : withFiles === 'yes'
  // Plain state, unlike the folder and the files choice: consent to detaching the libraries is
  // asked for again whenever the sheet is opened.
  const [acknowledgeKbDetach, setAcknowledgeKbDetach] = useState(false)
  // Two computers count here: the acting one must be reachable for any request, the target only
  // for starting a new move. No chosen target gives 'no link', which blocks the start.
  const reach = useController(ctl, (ctl) => ctl.reachOf(acting))
  const targetReach = useController(ctl, (ctl) => (hostId ? ctl.reachOf(hostId) : 'no link'))
  // Following has no end condition here; it goes on in every stage while the sheet is open.
  useFollowing(move, true)

  const isUnderWay = stage === 'moving' || stage === 'cancelling'
  const hasLibraries = Boolean(colleague.kbIds?.length)
  // The acting computer can't be its own target.
  const others = hosts.filter(({ device }) => device !== acting)
  // The chosen computer is looked up in others again, since a kept choice may have become invalid:
  // it may have left the list or become the acting computer itself.
  const isTargetSet = ready && targetReach === 'there' && others.some(({ device }) => device === hostId)
  // Needs a status that was read without error, so that no new move is begun while it is unknown
  // whether one is under way. Consent counts only if there are libraries to detach; with no kbIds
  // the box isn't shown and must not block.
  const canStart = status && !readError && isTargetSet && (!hasLibraries || acknowledgeKbDetach)
  // Serves both the start and the retry, as one button calls it in either case.
  const start = async () => {
    const forget = choices.sending()
    const isStarted = await move.start({ targetHostId: hostId, cwd, includeWorkspace, acknowledgeKbDetach })
    // The form is forgotten only once the start has succeeded; after a failure the same choices
    // are there for another try.
    if (isStarted) forget()
  }
  // canStart applies only outside a move. With stage "moving" and running true, the main button is
  // disabled and reads as in progress; with running false it becomes the retry, whatever the form
  // holds. Cancelling is possible until the status is committed, and disabled from then on.
  const buttons =
    stage === 'done' ? (
      <Button key="done" size="tall" kind="primary" onClick={onClose}>
        {tr('完成')}
      </Button>
    ) : (
      <div className={styles.buttons}>
        {isUnderWay && (
          <Button
            ref={ignoreEarlyTaps}
            size="tall"
            disabled={
              isBusy || reach !== 'there' || stage === 'cancelling' || (status && isCommitted(status))
            }
            onClick={() => void move.cancel()}
          >
            {tr(stage === 'cancelling' ? '正在取消…' : '取消迁移并恢复')}
          </Button>
        )}
        <Button
          size="tall"
          kind="primary"
          disabled={
            isBusy ||
            reach !== 'there' ||
            (isUnderWay ? stage === 'cancelling' || status?.running : !canStart)
          }
          onClick={() => void start()}
        >
          {tr(isUnderWay ? (status?.running ? '迁移中…' : '重试迁移') : '开始迁移')}
        </Button>
      </div>
    )

  // An unreachable acting computer gets one notice of its own. The read error is then held back,
  // as it would tell of the same trouble twice.
  return (
    <Sheet title={tr('迁移到其他电脑')} close={onClose} mayClose={() => !isBusy} actions={buttons}>
      <div className={styles.content}>
        <ColleagueHead colleague={colleague} />
        {reach === 'away' && <Notice>{tr('所属电脑不在线，请等它上线后再操作。')}</Notice>}
        {!status && !readError && reach === 'there' && <Hint>{tr('正在读取迁移状态…')}</Hint>}
        {stage === 'cancelled' && <Notice tone="success">{tr('迁移已取消，原电脑上的同事已恢复。')}</Notice>}
        {stage === 'idle' || stage === 'cancelled' ? (
          <>
            <EmptyFolderPicker ctl={ctl} hosts={others} target={target} disabled={isBusy} />
            <Checkbox
              checked={includeWorkspace}
              disabled={isBusy}
              onChange={(isOn) => choices.set({ includeWorkspace: isOn ? 'yes' : '' })}
            >
              {tr('同时迁移工作目录内的文件')}
            </Checkbox>
            {includeWorkspace && (
              <Hint>
                {tr('自动跳过虚拟环境、依赖缓存和凭据文件，保留代码及依赖清单；到新电脑后需重建运行环境。')}
              </Hint>
            )}
          </>
        ) : (
          order && (
            <PlaceLine
              label={tr('目标电脑')}
              host={hostDisplayName(hosts, order.targetHostId, tr)}
              cwd={order.cwd}
            />
          )
        )}
        {isUnderWay && <Progress value={value} />}
        {status?.error && <Notice tone="danger">{tr(status.error)}</Notice>}
        {stage === 'done' && <Outcome value={value} />}
        {hasLibraries && stage !== 'done' && (
          <>
            <Notice tone="warning">{tr('迁移后解除知识库挂载，原电脑上的知识库不会删除。')}</Notice>
            <Checkbox
              checked={isUnderWay ? Boolean(order?.acknowledgeKbDetach) : acknowledgeKbDetach}
              disabled={isBusy || isUnderWay}
              onChange={setAcknowledgeKbDetach}
            >
              {tr('我已了解并同意解除挂载')}
            </Checkbox>
          </>
        )}
        <Hint>
          {tr(
            '对话、附件、专属技能和定时任务会随同事迁移。电脑上的软件、登录状态、自定义模型和 MCP 配置需要在目标电脑准备。',
          )}
        </Hint>
        {actionError && <Notice tone="danger">{explain(actionError, hosts, acting, tr)}</Notice>}
        {readError && reach === 'there' && (
          <ReadProblem
            text={
              isUnknownMethodError(readError)
                ? explain(readError, hosts, acting, tr)
                : `${tr('无法读取迁移状态，请确认所属电脑在线且已更新。')} ${tr(readError)}`
            }
            label={tr('重新读取')}
            onRetry={() => void move.refresh()}
          />
        )}
      </div>
    </Sheet>
  )
}

/**
 * Also copes with a move whose status hasn't been read: the title falls back on a general text and
 * no percentage is passed.
 */
function Progress({ value: { stage, status } }: { value: MoveValue }) {
  const tr = useTr()
  // Takes precedence over the status message, which may still describe a step of the move.
  const isCancelling = stage === 'cancelling'
  return (
    <StateOfThings
      title={tr(isCancelling ? '正在安全取消迁移…' : status?.message || '正在迁移…')}
      percent={status?.percent}
      progress={tr('迁移进度')}
    >
      <p>{tr('请保持两台电脑在线。关闭此面板后迁移仍会继续，可从同事菜单查看进度。')}</p>
      {status && isCommitted(status) && <p>{tr('归属已开始切换，请完成目标激活；此时不能再取消。')}</p>}
    </StateOfThings>
  )
}

/**
 * The advice on files follows the order, not the form. Without an order it says that the files
 * were not moved, and without a result there are no warnings to list.
 */
function Outcome({ value: { order, status } }: { value: MoveValue }) {
  const tr = useTr()
  return (
    <>
      <Notice tone="success">{tr('迁移完成')}</Notice>
      <Hint>
        {tr(
          order?.includeWorkspace
            ? '工作目录文件已一同迁移，无需重复复制。'
            : '工作目录文件未自动迁移，请手工复制需要的文件到目标目录。',
        )}
      </Hint>
      {status?.result?.warnings.map((warning) => (
        <Notice key={warning} tone="warning">
          {tr(warning)}
        </Notice>
      ))}
    </>
  )
}
