/*
 * Edits the creation store's title and search and hands creation over to createGroupChat, while
 * GroupCreateMemberList below changes the chosen ids in the same store. The button in the sheet's
 * actions and the form's own submit both run create, so there is one path to a new chat. Once a
 * conversation comes back it is opened, provided the user hasn't gone elsewhere in the meantime.
 */
import { useEffect, useRef, useState } from 'react'
import { Form } from '#account/login/Form.tsx'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { FormFields } from '#ui/kit/FormFields.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { GroupCreateMemberList } from './GroupCreateMemberList.tsx'
import styles from './plus.module.css'

/** Asks for the new group's name and for who is in it. */
export function GroupCreateSheet({ close }: { close: Close }) {
  const tr = useTr()
  const { messaging, places } = useIm()
  const { creation } = messaging.groups
  const { agents, error, isBusy, isTitleMissing, members, search, title } = useStore(creation)
  // Typing changes only this copy; the store, and with it the list, follows when SearchField calls
  // onApply. It starts from the store's search so that the field and the list agree when the sheet
  // opens.
  const [sought, setSought] = useState(search)
  const form = useRef<HTMLDivElement>(null)
  // The list of people may have been scrolled far from it.
  useEffect(() => {
    // With block set to nearest, nothing scrolls if the form is already in full view.
    if (error) form.current?.scrollIntoView({ block: 'nearest' })
  }, [error])
  // People, bots and AI colleagues together: 3 members and 2 agents put (5) on the button, and
  // none leaves the number out.
  const count = members.size + agents.size
  const create = async () => {
    // Must be read before the await. If places.moves has changed by the time the chat exists, the
    // user has moved on, and opening it would pull them away.
    const moves = places.moves
    const conv = await creation.createGroupChat()
    if (conv && moves === places.moves) places.openChat(conv)
  }
  return (
    <Sheet
      tall
      title={tr('发起群聊')}
      close={close}
      actions={
        <Button kind="primary" size="tall" wide busy={isBusy} onClick={create}>
          {tr('创建') + (count > 0 ? ` (${count})` : '')}
        </Button>
      }
    >
      <div ref={form}>
        <Form label={tr('发起群聊')} focus="first" onSubmit={create}>
          <TextField
            label={tr('群名')}
            labelHidden
            placeholder={tr('群名')}
            value={title}
            readOnly={isBusy}
            onChange={(title) => creation.edit({ title })}
            error={isTitleMissing ? error : undefined}
            autoComplete="off"
          />
          {error && !isTitleMissing && (
            <div className={styles.error}>
              <Notice tone="danger">{error}</Notice>
            </div>
          )}
        </Form>
      </div>
      {/* Whoever is chosen now wouldn't be in it. */}
      <FormFields className={styles.people} waits={isBusy}>
        <SearchField
          placeholder={tr('搜索好友或同事（支持拼音）')}
          value={sought}
          onChange={setSought}
          onApply={(search) => creation.edit({ search })}
        />
        <GroupCreateMemberList />
      </FormFields>
    </Sheet>
  )
}
