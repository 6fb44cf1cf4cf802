/*
 * Shows one hand-over and offers its sender or recipient the steps that its state allows.
 * HandoverSteering holds the record and carries out the actions, Choices keeps what the recipient
 * fills in, and TargetFolder turns the chosen computer and folder into a target. While the record
 * is "offered", the recipient can open a form in the same sheet; after that, the button to go on
 * or retry takes its place. Actions share one busy flag, which also keeps the sheet from closing.
 * A failed reading leaves the last record in sight but locks the buttons.
 */
import { useState } from 'react'
import { useHosts } from '#hosts/list/useHosts.ts'
import { useTr } from '#i18n/locale.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { explain } from './askComputer.ts'
import { Choices, useChoice } from './choices.ts'
import { EmptyFolderPicker } from './EmptyFolderPicker.tsx'
import { HandoverDetails } from './HandoverDetails.tsx'
import { HandoverSteering } from './HandoverSteering.ts'
import { actingHost, type ColleagueHandover, isFinished, isOpen } from './handoverRecord.ts'
import styles from './moving.module.css'
import { Hint, ReadProblem, useFollowing } from './Parts.tsx'
import { TargetFolder } from './TargetFolder.ts'

const longestName = 80
/** Relays may say the same as the reason why it has stopped. */
const awayText = '所属电脑不在线，请等它上线后再操作。'

interface Props {
  ctl: MultiNodeController
  id: string
  /** The record, where it is known already. */
  initial?: ColleagueHandover
  /** The message whose card was opened: a copy of a card only tells. */
  origin?: { conv: string; messageId: string }
  onClose: Close
}

/** A colleague's way from one person to another: how it stands, and what the two can do about it. */
export function HandoverSheet({ ctl, id, initial, onClose, origin }: Props) {
  const tr = useTr()
  const hosts = useHosts(ctl)
  // The three objects are made in state initialisers, so they last as long as the sheet is mounted
  // and renders don't replace them. A changed id prop would not reach them: another hand-over
  // needs a new mount.
  const [choices] = useState(() => new Choices(ctl, 'handover', id))
  const [target] = useState(() => new TargetFolder(ctl, choices))
  const [handover] = useState(
    () => new HandoverSteering(ctl, id, () => void rosterFor(ctl).refreshColleagueList(), initial),
  )
  const { actionError, isBusy, readError, value } = useStore(handover)
  const { isRead, record, role } = value
  const [isAccepting, setIsAccepting] = useState(false)
  const [isEnding, setIsEnding] = useState(false)
  // Undefined until the user has typed something; an empty string means that the field was
  // cleared.
  const typed = useChoice(choices, 'name')
  const { hostId, ready } = useStore(target)
  // The computer whose reachability matters. During the offer it is the one chosen in the form,
  // since no target is recorded yet; afterwards it follows from the record and the viewer's role.
  const acting = record && role && record.state !== 'offered' ? actingHost(record, role) : hostId
  const reach = useController(ctl, (ctl) => (acting ? ctl.reachOf(acting) : 'no link'))
  // A record passed in as initial may be out of date, so following goes on until the relay has
  // been read once, even if that record looks finished.
  useFollowing(handover, !isRead || !record || !isFinished(record))

  const mayClose = () => !isBusy
  if (!record) {
    return (
      <Sheet title={tr('AI 同事转交')} close={onClose} mayClose={mayClose}>
        <div className={styles.content}>
          {readError ? (
            <ReadProblem text={readError} label={tr('刷新状态')} onRetry={() => void handover.refresh()} />
          ) : (
            <Hint>{tr('正在读取转交状态…')}</Hint>
          )}
        </div>
      </Sheet>
    )
  }

  // Without an origin the sheet wasn't opened from a card, and it counts as the real thing. With
  // one, both the chat and the message must match: a card forwarded to g:1 differs in conv and
  // gets no buttons.
  const isCopy =
    origin !== undefined && (origin.conv !== record.conv || origin.messageId !== record.messageId)
  const isOffered = record.state === 'offered'
  const isFormOpen = isAccepting && isOffered
  // Falls back on the record's name only while nothing was typed. With ?? a cleared field stays
  // empty and the accept button stays disabled; || would put the old name back under the user's
  // fingers.
  const name = typed ?? record.name
  const accept = async () => {
    // Taken before the request is sent and called only when the acceptance has succeeded, so that
    // a failed attempt doesn't drop the name and folder.
    const forget = choices.sending()
    if (await handover.accept(target.snapshot(), name)) forget()
  }
  // After a failed reading the record on screen may no longer hold, so the actions wait until a
  // reading succeeds.
  const isLocked = isBusy || readError !== ''
  // isBusy doesn't say which action runs. While the offer is being cancelled, isBusy and isEnding
  // are both true, so this is false: the way out shows as busy and the other button keeps its
  // usual label. During a retry only isBusy is true, and it is the retry button that changes its
  // label.
  const isGoingOn = isBusy && !isEnding
  // The role decides the request: the sender cancels, and whoever else gets the button, the
  // recipient, declines.
  const end = async () => {
    setIsEnding(true)
    await (role === 'sender' ? handover.cancel() : handover.decline())
    setIsEnding(false)
  }
  // The way out stands elsewhere once the offer is taken; with another key it takes no tap that was under way.
  const buttons = isRead && role && !isFinished(record) && !isCopy && (
    <div className={styles.buttons}>
      {isOpen(record) && (
        <Button
          key={isOffered ? 'end' : 'stop'}
          ref={ignoreEarlyTaps}
          size="tall"
          busy={isEnding}
          disabled={isGoingOn || readError !== ''}
          onClick={() => void end()}
        >
          {tr(role === 'sender' ? '撤销转交' : '拒绝接收')}
        </Button>
      )}
      {!isOffered && (
        <Button
          key="run"
          size="tall"
          kind="primary"
          disabled={isLocked || reach !== 'there'}
          onClick={() => void handover.run()}
        >
          {tr(isGoingOn ? '正在重试…' : '继续或重试转交')}
        </Button>
      )}
      {isOffered && role === 'recipient' && !isFormOpen && (
        <Button
          key="form"
          size="tall"
          kind="primary"
          disabled={isLocked}
          onClick={() => setIsAccepting(true)}
        >
          {tr('接受并选择电脑')}
        </Button>
      )}
      {isFormOpen && (
        <Button
          key="accept"
          ref={ignoreEarlyTaps}
          size="tall"
          kind="primary"
          busy={isGoingOn}
          disabled={isEnding || readError !== '' || !name.trim() || !ready || reach !== 'there'}
          onClick={() => void accept()}
        >
          {tr(isGoingOn ? '正在接收…' : '确认接收')}
        </Button>
      )}
    </div>
  )

  return (
    <Sheet
      title={tr('AI 同事转交')}
      close={onClose}
      mayClose={mayClose}
      back={isFormOpen ? () => setIsAccepting(false) : undefined}
      actions={buttons}
    >
      <div className={styles.content}>
        <HandoverDetails record={record} role={role} isCopy={isCopy} hosts={hosts}>
          {isFormOpen && (
            <div className={styles.form}>
              <TextField
                label={tr('接收后的同事名称')}
                maxLength={longestName}
                readOnly={isBusy}
                value={name}
                onChange={(name) => choices.set({ name })}
              />
              <EmptyFolderPicker ctl={ctl} hosts={hosts} target={target} disabled={isBusy} />
              <Notice tone="warning">
                {tr('请选择新的空目录。电脑软件、登录状态、自定义模型和 MCP 配置需自行准备。')}
              </Notice>
            </div>
          )}
        </HandoverDetails>
        {!isOffered && !isFinished(record) && reach === 'away' && record.error !== awayText && (
          <Notice>{tr(awayText)}</Notice>
        )}
        {actionError && <Notice tone="danger">{explain(actionError, hosts, acting, tr)}</Notice>}
        {readError && (
          <ReadProblem text={readError} label={tr('刷新状态')} onRetry={() => void handover.refresh()} />
        )}
      </div>
    </Sheet>
  )
}
