/*
 * Offers what can be done about a note's encryption, depending on whether it is unlocked at the
 * moment. A plain note gets a form for a new password, entered twice; an unlocked one gets buttons
 * to enable device unlock and to lock again. The work itself is done by the note and the passkey
 * functions, and the busy state from the note's store holds back the buttons meanwhile.
 */
import { useState } from 'react'
import { Form } from '#account/login/Form.tsx'
import { PasswordField } from '#account/login/password/PasswordField.tsx'
import { RepeatedPassword } from '#account/login/password/RepeatedPassword.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import { enableDeviceUnlock } from '../open/passkey.ts'
import styles from './NoteLockSettings.module.css'
import { useDeviceCapable } from './useDeviceCapable.ts'

/** Locks the open note with a password, for good; one that is unlocked is locked again. */
export function NoteLockSettings({ note }: { note: OpenNote }) {
  const isUnlocked = useStore(note, ({ isUnlocked }) => isUnlocked)
  // Two components instead of one with conditions: when the state changes, React unmounts Plain,
  // and the passwords typed into it go as well.
  return isUnlocked ? <Unlocked note={note} /> : <Plain note={note} />
}

function Plain({ note }: { note: OpenNote }) {
  const tr = useNotebookTr()
  // A stored note may have earlier versions in the clear at the relay, which the warning below is
  // about; one without a stored version doesn't show it.
  const { isBusy, stored } = useStore(note)
  const [password, setPassword] = useState('')
  const [repetition, setRepetition] = useState('')
  // Two empty fields are equal too, so the first condition is needed. 'abc' with 'ab' is not
  // confirmed, 'abc' with 'abc' is.
  const isConfirmed = password !== '' && repetition === password
  const lock = () => {
    // Checked again here, so that locking doesn't depend on the disabled button alone; a mistyped
    // password would shut the user out.
    if (isConfirmed) void note.lockWith(password)
  }
  return (
    <Form label={tr('加密与锁定')} onSubmit={lock}>
      <div className={styles.settings}>
        <div className={styles.info}>
          <h3>
            <Icon name="shieldCheck" size={18} full />
            {tr('端到端密码保护', 'End-to-end encryption')}
          </h3>
          <p>{tr('加密后标题、正文、标签与历史记录都将以密文同步，服务器无法查看明文。')}</p>
          <p>{tr('图片除外：它们仍以原样保存在服务器上。')}</p>
        </div>
        {stored && (
          <Notice tone="warning">{tr('提示：加密前已同步到云端的历史版本仍保留在修订记录中。')}</Notice>
        )}
        <PasswordField
          label={tr('笔记密码')}
          labelHidden
          value={password}
          onChange={setPassword}
          placeholder={tr('设置新笔记密码')}
          autoComplete="new-password"
          enterKeyHint="next"
        />
        <RepeatedPassword password={password} value={repetition} onChange={setRepetition} />
        <Notice tone="warning">{tr('忘记密码就再也打不开')}</Notice>
        <Button type="submit" kind="primary" size="tall" wide busy={isBusy} disabled={!isConfirmed}>
          {tr('加密并锁定')}
        </Button>
      </div>
    </Form>
  )
}

/**
 * Device unlock is offered here and not for a plain note, since enabling it needs the note's
 * password, which the note hands over through withPassword.
 */
function Unlocked({ note }: { note: OpenNote }) {
  const tr = useNotebookTr()
  const isBusy = useStore(note, ({ isBusy }) => isBusy)
  const isCapable = useDeviceCapable()
  async function enable() {
    // The toast waits for the result and appears only if it is truthy, so an attempt that yields
    // nothing isn't announced as done.
    if (await enableDeviceUnlock(note)) showToast(tr('设备解锁已启用'))
  }
  return (
    <div className={styles.settings}>
      <div className={styles.info}>
        <h3>
          <Icon name="lock" size={18} full />
          {tr('当前处于已解锁编辑状态')}
        </h3>
        <p>{tr('你的修改会自动以密文保存。离开此笔记或点击下方按钮将立即重新锁定。')}</p>
      </div>
      {isCapable && (
        <Button size="tall" wide icon="finger" disabled={isBusy} onClick={() => void enable()}>
          {tr('启用设备解锁')}
        </Button>
      )}
      <Button kind="primary" size="tall" wide busy={isBusy} onClick={() => void note.lock()}>
        {tr('保存并锁定')}
      </Button>
    </div>
  )
}
