/*
 * Reads all it shows from one store, friends: the typed handle and note, the error, the sending
 * flag and the user's own handles. Each change goes back through friends.edit, and submitting
 * calls addFriendByHandle without arguments, so the store's copy of the fields is the one that
 * counts. The component holds no state of its own.
 */
import { useEffect } from 'react'
import { Form } from '#account/login/Form.tsx'
import { useTr } from '#i18n/locale.ts'
import { type AccountIdKind, classifyAccountId } from '#shared/account/accountIds.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { MyHandlesCard } from './MyHandlesCard.tsx'
import styles from './plus.module.css'

/**
 * Keyed by the whole of AccountIdKind, so a kind added there fails to compile until it has a hint.
 * The values are keys for tr, not finished text.
 */
const hints: Record<AccountIdKind, string> = {
  username: '按用户名查找',
  phone: '按手机号查找',
  email: '按邮箱查找',
}

/** Asks somebody to become a friend. What was typed outlives the sheet. */
export function AddFriendSheet({ close }: { close: Close }) {
  const tr = useTr()
  const { friends } = useIm().messaging
  // While isSending is true, mayClose answers false and the button is busy.
  const { error, handle, handles, isSending, note } = useStore(friends)
  // The void matters: an effect may return only a cleanup function, not a promise.
  useEffect(() => void friends.loadHandles(), [friends])
  const submit = async () => {
    // A falsy answer leaves the sheet open, where the store's error can show under the handle
    // field.
    if (await friends.addFriendByHandle()) close()
  }
  return (
    <Sheet title={tr('添加好友')} close={close} mayClose={() => !isSending}>
      <Form label={tr('添加好友')} focus="first" onSubmit={submit}>
        <TextField
          label={tr('用户名 / 手机号 / 邮箱')}
          labelHidden
          placeholder={tr('用户名 / 手机号 / 邮箱')}
          value={handle}
          onChange={(handle) => friends.edit({ handle })}
          error={error}
          // A blank keeps the line, so that nothing moves under the first letter.
          hint={handle.trim() ? tr(hints[classifyAccountId(handle).kind]) : '\u00a0'}
          autoCapitalize="off"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
        />
        <TextField
          label={tr('验证消息(选填)')}
          labelHidden
          placeholder={tr('验证消息(选填)')}
          value={note}
          onChange={(note) => friends.edit({ note })}
        />
        <Button type="submit" kind="primary" size="tall" wide busy={isSending} disabled={!handle.trim()}>
          {tr('添加好友')}
        </Button>
      </Form>
      <div className={styles.handles}>
        <MyHandlesCard title={tr('别人可以这样找到你')} handles={handles} />
      </div>
    </Sheet>
  )
}
