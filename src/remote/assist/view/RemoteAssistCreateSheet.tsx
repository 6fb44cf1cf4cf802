/*
 * Starts an assistance in one of two ways: by creating an invitation or a request for this friend,
 * or by finding an existing one with a code. Both ways run through `submit`, which keeps the sheet
 * busy, hands the session to `onCreated` and turns a failure into a notice. The error that is
 * shown has a second use: it tells `beginAssistance` that the try before this one failed.
 */
import { useState } from 'react'
import { errorMessage } from '#relay/errors.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { sameAccount } from '#shared/account/names.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useRemoteTr } from '../../remoteTr.ts'
import {
  type AssistanceDirection,
  assistanceRoles,
  type RemoteAssistanceSession,
} from '../assistanceRecord.ts'
import { assistanceRequests } from '../assistanceRequests.ts'
import { assistancesFor } from '../assistances.ts'
import { beginAssistance, type FindLatestAssistance } from '../beginAssistance.ts'
import { AssistComputerPicker, useAssistComputers } from './AssistComputerPicker.tsx'
import styles from './assist.module.css'
import { RadioRows } from './RadioRows.tsx'

interface Props {
  ctl: MultiNodeController
  /** The friend's account, and how they are called. */
  peer: string
  peerName: string
  latestId: FindLatestAssistance
  onClose: Close
  onCreated: (session: RemoteAssistanceSession) => void
}

/** Asks a friend for help with a computer, or offers it; whoever got a code finds the invitation with it. */
export function RemoteAssistCreateSheet({ ctl, peer, peerName, latestId, onClose, onCreated }: Props) {
  const tr = useRemoteTr()
  const [direction, setDirection] = useState<AssistanceDirection>('invite')
  const [isWithCode, setIsWithCode] = useState(false)
  const [code, setCode] = useState('')
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string>()
  const isInvitation = direction === 'invite'
  // The list of computers is followed only where one of them has to be chosen.
  const computers = useAssistComputers(ctl, isInvitation && !isWithCode)
  // A code must hold more than spaces. A request is ready at once, since the friend picks the
  // computer when accepting; an invitation needs a chosen computer that is on.
  const isReady = isWithCode ? code.trim() !== '' : !isInvitation || computers.shared !== undefined

  const join = async () => {
    const session = await assistanceRequests(ctl).join(code)
    // A code can belong to an assistance with somebody else. Its session must not reach
    // `onCreated` here, as this sheet stands for the chat with `peer`.
    if (sameAccount(assistanceRoles(session, accountKeyOf(ctl)).friend, peer)) return session
    throw new Error('这个协助码不属于当前私聊，请在对应好友的私聊中打开。')
  }
  const create = async () => {
    // The choice survives a change of direction, so a request has to leave it out explicitly.
    const hostDevice = isInvitation ? computers.shared : undefined
    const wish = { to: peer, direction, hostDevice }
    // `error` is the value from the render in which the button was tapped. That `submit` has just
    // cleared the state doesn't change it, so a second tap after a failure passes `true`.
    const session = await beginAssistance(ctl, wish, latestId, error !== undefined)
    // Marked before `submit` hands the session on, so whoever gets it from `onCreated` finds the
    // mark in place.
    assistancesFor(ctl)(session.id).isAskedHere = true
    return session
  }
  const submit = async () => {
    setIsBusy(true)
    setError(undefined)
    try {
      // The call stands inside the `try`, so an error thrown by `onCreated` is shown as well.
      onCreated(await (isWithCode ? join() : create()))
    } catch (failure) {
      setError(errorMessage(failure))
    }
    // Reached after success and failure alike; until then the sheet can't be closed.
    setIsBusy(false)
  }
  const mainText = isWithCode ? '查看邀请' : isInvitation ? '发送邀请' : '发送申请'
  return (
    <Sheet
      title={tr('远程协助')}
      subtitle={fillPlaceholders(tr('与 {name} 建立一次临时协助'), { name: peerName })}
      close={onClose}
      mayClose={() => !isBusy}
      actions={
        <>
          <Button size="tall" disabled={isBusy} onClick={onClose}>
            {tr('取消')}
          </Button>
          <Button size="tall" kind="primary" busy={isBusy} disabled={!isReady} onClick={() => void submit()}>
            {tr(isBusy ? '正在处理…' : mainText)}
          </Button>
        </>
      }
    >
      <div className={styles.content}>
        {isWithCode ? (
          <TextField
            label={tr('输入对方分享的协助码')}
            hint={tr('协助码用于找到已有邀请，仍需本人同意后才能连接。')}
            value={code}
            onChange={setCode}
            maxLength={40}
            readOnly={isBusy}
            autoCapitalize="characters"
            autoComplete="off"
            spellCheck={false}
          />
        ) : (
          <>
            <RadioRows
              label={tr('协助方向')}
              disabled={isBusy}
              options={[
                { value: 'invite', title: tr('请对方协助我'), note: tr('对方操作我的电脑') },
                { value: 'request', title: tr('申请控制对方'), note: tr('我操作对方的电脑') },
              ]}
              value={direction}
              onChange={setDirection}
            />
            {isInvitation ? (
              <AssistComputerPicker computers={computers} disabled={isBusy} />
            ) : (
              <p className={styles.hint}>
                {tr('对方接受时选择自己的电脑。接受后，你可以用这台手机查看屏幕、操作鼠标和键盘。')}
              </p>
            )}
            <p className={styles.hint}>{tr('仅本次有效，连接后双方可随时结束。')}</p>
          </>
        )}
        {error && <Notice tone="danger">{tr(error)}</Notice>}
        <Button
          kind="text"
          size="small"
          disabled={isBusy}
          onClick={() => {
            setIsWithCode(!isWithCode)
            // An error belongs to the way in which it arose. Clearing it also means that the next
            // `create` doesn't count as a retry. The typed code is kept.
            setError(undefined)
          }}
        >
          {tr(isWithCode ? '返回邀请设置' : '使用协助码')}
        </Button>
      </div>
    </Sheet>
  )
}
