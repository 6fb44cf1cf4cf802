/*
 * Lets the user choose a person, agree to what is given away and send a hand-over offer for one
 * colleague. The chosen person and the consent are plain component state, while the offer's store
 * supplies the busy flag, the action error and the sent record. Picking a person clears the
 * consent, so agreeing has to come after the last pick before sending is possible. Once the store
 * holds a value, the same component renders the hand-over sheet instead of the form.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { PickerButton } from '#ui/sheets/PickerButton.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { explain } from './askComputer.ts'
import { HandoverOffer, type Recipient } from './HandoverOffer.ts'
import { HandoverRecipientPicker } from './HandoverRecipientPicker.tsx'
import { HandoverSheet } from './HandoverSheet.tsx'
import styles from './moving.module.css'
import { ColleagueHead, Hint } from './Parts.tsx'

interface Props {
  ctl: MultiNodeController
  colleague: AiColleague
  /**
   * Needed only to word a failed send, where `explain` may have to name a computer that is too
   * old.
   */
  hosts: readonly HostRow[]
  onClose: Close
}

/** Hands a colleague over to another person. Once the offer is made, its own sheet takes over. */
export function OfferColleagueSheet({ colleague, ctl, hosts, onClose }: Props) {
  const tr = useTr()
  // The initializer runs on the first render only, so one offer keeps its busy flag and error
  // across renders. Props that change later don't replace it.
  const [offer] = useState(() => new HandoverOffer(ctl, colleague))
  const { actionError, isBusy, value: sent } = useStore(offer)
  const choosing = useOver()
  const [recipient, setRecipient] = useState<Recipient>()
  const [isAgreed, setIsAgreed] = useState(false)
  // Sending needs "there", but the notice below shows only for "away". With any other answer the
  // button is disabled without that notice.
  const reach = useController(ctl, (ctl) => ctl.reachOf(colleague.hostId))

  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render, before and after the offer is sent.
  if (sent) return <HandoverSheet ctl={ctl} id={sent.id} initial={sent} onClose={onClose} />
  return (
    <Sheet
      title={tr('转交给他人')}
      close={onClose}
      mayClose={() => !isBusy}
      actions={
        <Button
          size="tall"
          kind="primary"
          busy={isBusy}
          disabled={!recipient || !isAgreed || reach !== 'there'}
          onClick={() => recipient && void offer.send(recipient)}
        >
          {tr(isBusy ? '发送中…' : '发送转交卡')}
        </Button>
      }
    >
      <div className={styles.content}>
        <ColleagueHead colleague={colleague} />
        {reach === 'away' && <Notice>{tr('所属电脑不在线，请等它上线后再操作。')}</Notice>}
        <PickerButton
          icon="chevronDown"
          text={recipient ? `${recipient.name} · ${recipient.username}` : ''}
          placeholder={tr('选择接收人')}
          disabled={isBusy}
          onClick={() => choosing.open(true)}
        />
        <Hint>{tr('对方会收到一张私聊转交卡。接受后，由对方选择电脑和新的工作目录。')}</Hint>
        <Notice tone="warning">
          {tr(
            '完整对话历史、附件、项目记忆和私有技能会交给对方；定时计划以暂停状态导入。知识库、账号权限和登录配置不会转交，工作目录文件需手工传送。',
          )}
        </Notice>
        <Checkbox checked={isAgreed} disabled={isBusy} onChange={setIsAgreed}>
          {tr('我已确认，可以将这些历史资料转交给所选用户')}
        </Checkbox>
        <Hint>{tr('转交完成后，这位同事会从你的名册移除。对方获得新的同事身份。')}</Hint>
        {actionError && <Notice tone="danger">{explain(actionError, hosts, colleague.hostId, tr)}</Notice>}
      </div>
      <Opened over={choosing}>
        {(_, close) => (
          <HandoverRecipientPicker
            ctl={ctl}
            onPick={(recipient) => {
              setRecipient(recipient)
              // What was agreed to was about somebody else.
              setIsAgreed(false)
              // Closes the picker alone; the sheet itself closes through `onClose`.
              close()
            }}
            onClose={close}
          />
        )}
      </Opened>
    </Sheet>
  )
}
