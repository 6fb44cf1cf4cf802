/*
 * Asks for the password of a locked note and hands it to the note, which does the unlocking.
 * Progress and failure come back through the note's store, not through the promise, so the form
 * only draws what the store says. Where the device allows it and holds an unlock for this note, a
 * second button goes around the password.
 */
import { type FormEvent, useState } from 'react'
import { PasswordField } from '#account/login/password/PasswordField.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import { hasDeviceUnlock, unlockWithDevice } from '../open/passkey.ts'
import styles from './NoteLockScreen.module.css'
import { useDeviceCapable } from './useDeviceCapable.ts'

/** Stands in place of a locked note until its password is entered. */
export function NoteLockScreen({ note }: { note: OpenNote }) {
  const tr = useNotebookTr()
  const { isBusy, error } = useStore(note)
  const isCapable = useDeviceCapable()
  const [password, setPassword] = useState('')
  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (password) void note.unlock(password)
  }
  // The device button has to stay behind hasDeviceUnlock, because unlockWithDevice takes for
  // granted that a stored key is found.
  return (
    <form className={styles.lock} onSubmit={submit}>
      <span className={styles.badge}>
        <Icon name="lock" size={28} full />
      </span>
      <h2>{tr('已加密笔记')}</h2>
      <p>{tr('这篇笔记采用端到端加密保护，请输入密码解锁查看。')}</p>
      {error && (
        <div>
          <Notice tone="danger">{error}</Notice>
        </div>
      )}
      <PasswordField
        label={tr('笔记密码')}
        labelHidden
        value={password}
        onChange={setPassword}
        placeholder={tr('输入解锁密码')}
        autoComplete="current-password"
      />
      <Button type="submit" kind="primary" size="tall" wide busy={isBusy} disabled={!password}>
        {tr('解锁')}
      </Button>
      {isCapable && hasDeviceUnlock(note) && (
        <Button size="tall" wide icon="finger" disabled={isBusy} onClick={() => void unlockWithDevice(note)}>
          {tr('设备解锁')}
        </Button>
      )}
    </form>
  )
}
