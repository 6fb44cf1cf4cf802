import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import type { AssistanceView } from '../FollowedAssistance.ts'
import styles from './assist.module.css'
import type { ShownAssistance } from './useRemoteAssistSession.ts'

export type Step = NonNullable<AssistanceView['busy']>

interface Choice {
  step: Step
  label: string
  busyLabel?: string
  isMain?: boolean
  disabled?: boolean
}

/** What the user can do about a session as it stands, the main thing last. */
function choicesOf({ about }: ShownAssistance, canAccept: boolean): Choice[] {
  if (!about?.isOpen) return []
  const { isController, isCreator, state } = about
  if (state === 'pending') {
    if (isCreator) return [{ step: 'cancel', label: '取消邀请', busyLabel: '正在取消…' }]
    const label = isController ? '接受并连接' : '同意并共享电脑'
    return [
      { step: 'decline', label: '暂不接受' },
      { step: 'accept', label, isMain: true, disabled: !canAccept },
    ]
  }
  const connect = { step: 'connect', label: '连接电脑', busyLabel: '正在连接…', isMain: true } as const
  return [{ step: 'end', label: '结束协助' }, ...(isController ? [connect] : [])]
}

interface Props {
  assistance: ShownAssistance
  /** There is a computer to share, where one is needed. */
  canAccept: boolean
  onStep: (step: Step) => void
  onClose: () => void
}

/** They change with what the friend does, so a tap that was meant for one never reaches the next. */
export function AssistanceActions({ assistance, canAccept, onStep, onClose }: Props) {
  const tr = useRemoteTr()
  const { about, busy, error, refresh } = assistance
  const confirm = useConfirm()
  /** Only one device can be connected: another one would lose the computer, and with it maybe the friend's consent. */
  const mayConnect = () =>
    about?.state !== 'active' ||
    confirm({
      message: tr(
        '你可能正在另一台设备上操作这台电脑。在这里连接会打断那边，协助也可能因此结束，再次连接就需要新的邀请。',
      ),
      confirmText: tr('仍要连接'),
    })
  const take = async (step: Step) => {
    if (step !== 'connect' || (await mayConnect())) onStep(step)
  }
  return (
    <div ref={ignoreEarlyTaps} className={styles.actions}>
      {choicesOf(assistance, canAccept).map(({ step, label, busyLabel = '正在处理…', isMain, disabled }) => (
        <Button
          key={step}
          size="tall"
          kind={isMain ? 'primary' : 'plain'}
          busy={busy === step}
          disabled={disabled || (busy !== undefined && busy !== step)}
          onClick={() => void take(step)}
        >
          {tr(busy === step ? busyLabel : label)}
        </Button>
      ))}
      {error && (
        <Button size="tall" onClick={refresh}>
          {tr('刷新状态')}
        </Button>
      )}
      {about && (about.isClosed || !about.isAtHome) && (
        <Button size="tall" onClick={onClose}>
          {tr('关闭')}
        </Button>
      )}
    </div>
  )
}
