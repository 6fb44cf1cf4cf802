/*
 * Shows a sheet in which the user picks one AI, may add a note, and sends it a chat message. The
 * lists come from useAiRecipients; the pick is kept as a key and looked up in them at each render.
 * Sending goes through forwardToAi, with a ledger entry opened before it and ended after it
 * whether it worked or not. The send doesn't depend on the sheet, so its outcome is also told when
 * the sheet has been closed meanwhile.
 */
import { useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { messageForPeople } from '#markdown/messageForPeople.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isAiConsentDeclined } from '#shared/account/AiConsentStore.ts'
import { writingAgent } from '#shared/im/agentIds.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { FormFields } from '#ui/kit/FormFields.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useForwarding } from '../ledger/useForwarding.ts'
import { useIsOpen } from '../useIsOpen.ts'
import { useSearchRoom } from '../useSearchRoom.ts'
import { AiFace, AiRecipientList } from './AiRecipientList.tsx'
import styles from './ForwardToAi.module.css'
import { excerptOf, forwardToAi } from './forwardToAi.ts'
import { type AiForwardRecipient, useAiRecipients } from './useAiRecipients.ts'

interface Props {
  ctl: MultiNodeController
  /** The chat that the message is from. */
  conv: string
  message: ImMessage
  onClose: Close
}

/** Hands a message to one AI, with a few words on what to do with it. Closing doesn't stop it. */
export function ForwardToAiSheet({ conv, ctl, message, onClose }: Props) {
  const tr = useTr()
  const lists = useAiRecipients(ctl)
  const forwarding = useForwarding(ctl)
  // Only the key is kept. If the recipient drops out of the lists, nothing is selected any more
  // and the button is disabled.
  const [chosen, setChosen] = useState<string>()
  const [note, setNote] = useState('')
  const [error, setError] = useState('')
  // Doubles as the status line and as the lock: while it holds a text, the form waits and the list
  // can't be changed.
  const [busy, setBusy] = useState('')
  const isOpen = useIsOpen()
  const room = useSearchRoom()
  // Both lists together, to find the pick and to tell whether the message was written by an AI of
  // this user.
  const own = [...lists.assistants, ...lists.colleagues]
  const selected = own.find(({ key }) => key === chosen)
  const writer = writingAgent(message)
  // A file that one of the user's own AIs names can be read by the others where it lies.
  const isOwn = own.some(({ key }) => key === writer || key === `colleague:${writer}`)
  // Outside groups, and for what the user's own AIs wrote, the message stays as it is. A group
  // message by anybody else goes through messageForPeople: "[周报.md](/Users/demo/周报.md)" becomes
  // "周报.md". The excerpt and the send both use this value, so the user sees what goes out.
  const given = isGroupChat(conv) && !isOwn ? messageForPeople(message) : message
  // An error belongs to the earlier pick, so that choosing or clearing removes it.
  const select = (key: string | undefined) => {
    setChosen(key)
    setError('')
  }

  // On failure the pick and the note stay, so that the button tries the same again.
  const send = async (recipient: AiForwardRecipient) => {
    const label = labelOf(recipient)
    setError('')
    setBusy(fillPlaceholders(tr('正在转给 {name}…'), { name: label }))
    // Comes before the first request, so that the ledger knows the recipient while the outcome is
    // still open.
    forwarding.begin([label])
    try {
      await forwardToAi(forwarding, { conv, message: given }, recipient.ai, note.trim())
      // Reached only when the message and the note, if there is one, have both gone through, as
      // forwardToAi awaits both.
      forwarding.reached(label)
      showToast(`${tr('已转给')} ${label}`)
      // Not awaited: the sheet closes without waiting for the refreshed chat list.
      void messagingFor(ctl).chats.refreshConversations()
      onClose()
    } catch (failure) {
      // Goes into the sheet while it is open, else into a toast, since a closed sheet can't show
      // it.
      const text = errorMessage(failure) || tr('转发失败')
      // Whoever wants no AI is told so by those who asked.
      if (!isAiConsentDeclined(failure)) (isOpen() ? setError : showToast)(text)
    }
    // The catch above swallows the failure, so this runs after success and failure alike and
    // unlocks the form for another try.
    forwarding.end()
    setBusy('')
  }

  return (
    <Sheet
      title={tr('转发给 AI')}
      close={onClose}
      foot={
        <FormFields className={styles.foot} waits={busy !== ''}>
          <div className={styles.choice}>
            {selected ? (
              <Selected recipient={selected} onClear={() => select(undefined)} />
            ) : (
              <p className={styles.hint}>{tr('选择后确认转发，不会立即发送')}</p>
            )}
          </div>
          {room.isNoteShown && (
            <TextArea
              label={tr('附言（可选）')}
              labelHidden
              placeholder={tr('附加一句话,告诉 TA 怎么处理(可空)')}
              value={note}
              onFocus={room.onNoteFocus}
              onChange={setNote}
            />
          )}
          {error ? (
            <p className={styles.error} role="alert">
              {error}
            </p>
          ) : (
            busy && (
              <p className={styles.hint} role="status">
                {busy}
              </p>
            )
          )}
          <Button
            size="tall"
            kind="primary"
            wide
            disabled={!selected}
            busy={busy !== ''}
            onClick={() => selected && void send(selected)}
          >
            {busy ? tr('转发中…') : tr('确认转发')}
          </Button>
        </FormFields>
      }
    >
      <div className={styles.content}>
        <p className={styles.lead}>{tr('选一位 AI，接着处理这条消息')}</p>
        <p className={styles.excerpt}>
          <Icon name="quote" size={16} full />
          <span dir="auto">{excerptOf(given, tr)}</span>
        </p>
        <AiRecipientList
          {...lists}
          chosen={chosen}
          isLocked={busy !== ''}
          onChoose={select}
          onSearchFocus={room.onSearchFocus}
        />
      </div>
    </Sheet>
  )
}

/** All assistants may have one name. */
const labelOf = ({ ai, hostLabel, name }: AiForwardRecipient) =>
  'host' in ai ? `${name} · ${hostLabel}` : name

function Selected({ onClear, recipient }: { onClear: () => void; recipient: AiForwardRecipient }) {
  const tr = useTr()
  return (
    <div className={styles.selected}>
      <AiFace recipient={recipient} size={28} />
      <span className={styles.selectedName}>
        {tr('已选中')} <b>{labelOf(recipient)}</b>
      </span>
      <Button size="small" kind="text" onClick={onClear}>
        {tr('取消选择')}
      </Button>
    </div>
  )
}
