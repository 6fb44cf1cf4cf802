/*
 * Draws the form with which a user deletes the account for good, asking for the username and for a
 * proof of identity. What is typed, the progress and the error live in the AccountDeletion that
 * the caller passes in; this component subscribes to it, and sends edits and the submission back
 * to it. The sign-in methods held by the controller decide whether the proof is a password or a
 * recent sign-in.
 */
import { useSyncExternalStore } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { Form } from '../login/Form.tsx'
import { FormError } from '../login/FormError.tsx'
import { PasswordField } from '../login/password/PasswordField.tsx'
import styles from '../login/signInForms.module.css'
import { type AccountDeletion, reauthModeOf } from './accountDeletion.ts'

/** The same things are said where the user has to bind a phone first, and among the settings. */
const wordings = {
  gate: {
    warning:
      '注销后无法恢复：账号、积分、子账号和机器人，以及你的朋友圈、云盘、只有你自己能看的云文档、AI 同事、分享链接和云 Nimbra 都会删除；你发给别人的消息留给对方（显示为「已注销」），你建的群、企业和分享给别人的云文档转给其他成员。',
    confirm: '确认注销请输入你的用户名：{name}',
  },
  settings: {
    warning:
      '注销后无法恢复:账号、积分、子账号和机器人,以及你的朋友圈、云盘、只有你自己能看的云文档、AI 同事、分享链接和云 Nimbra 都会删除;你发给别人的消息留给对方(显示为「已注销」),你建的群、企业和分享给别人的云文档转给其他成员。',
    confirm: '确认注销请输入你的用户名',
  },
}

interface Props {
  ctl: MultiNodeController
  /**
   * The caller owns it, so what was typed outlives this component. IdentityGate relies on that
   * when the user goes back and opens the form again.
   */
  form: AccountDeletion
  /**
   * For the user mia, 'gate' puts the name in place of {name}, while the text of 'settings' has no
   * such place and gets ": mia" appended.
   */
  wording: keyof typeof wordings
  /** Missing where something around the form closes it. */
  onCancel?: () => void
  /** Signs out, so that the user can sign in anew. */
  onRelogin?: () => void
}

/**
 * The deletion button is enabled only once form.canDelete accepts the state. While the request
 * runs it is shown as busy instead of disabled, and the way back is blocked.
 */
export function AccountDeletionForm({ ctl, form, wording, onCancel, onRelogin }: Props) {
  const tr = useTr()
  const { warning, confirm } = wordings[wording]
  // Any mode but 'password' replaces the password field with a note that the user must have signed
  // in anew within the last 10 minutes.
  const mode = reauthModeOf(useController(ctl, (ctl) => ctl.authMethods))
  // React calls both functions without their object, so they have to work unbound. The snapshot
  // must also stay the same object until something changes, or React would render without end.
  const state = useSyncExternalStore(form.subscribe, form.snapshot)
  // offersSignIn alone shows nothing: the button for signing in anew also needs onRelogin from the
  // caller.
  const { confirmation, password, busy, error, offersSignIn } = state
  return (
    <Form label={tr('注销账号')} onSubmit={() => void form.submit()}>
      <p className={styles.lead}>{tr(warning)}</p>
      <p className={styles.lead}>{tr('已绑定的 Apple / Google 授权会一并解除。')}</p>
      <TextField
        label={
          confirm.includes('{name}')
            ? fillPlaceholders(tr(confirm), { name: form.username })
            : `${tr(confirm)}: ${form.username}`
        }
        placeholder={tr('输入用户名确认')}
        autoComplete="off"
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        enterKeyHint="next"
        value={confirmation}
        onChange={(typed) => form.edit({ confirmation: typed })}
      />
      {mode === 'password' ? (
        <PasswordField
          label={tr('当前登录密码')}
          autoComplete="current-password"
          enterKeyHint="done"
          value={password}
          onChange={(typed) => form.edit({ password: typed })}
        />
      ) : (
        <p className={styles.lead}>
          {tr('你的账号没有登录密码：要在 10 分钟内刚用 Apple、Google 或手机号验证码重新登录过，才能注销。')}
        </p>
      )}
      <FormError text={error} />
      {offersSignIn && onRelogin && (
        <Button wide onClick={onRelogin}>
          {tr('退出并重新登录')}
        </Button>
      )}
      <div className={onCancel && styles.pair}>
        {onCancel && (
          <Button size="tall" disabled={busy} onClick={onCancel}>
            {tr('返回')}
          </Button>
        )}
        <Button
          wide
          type="submit"
          kind="danger"
          size="tall"
          busy={busy}
          disabled={!busy && !form.canDelete(state)}
        >
          {tr(busy ? '注销中…' : '永久注销')}
        </Button>
      </div>
    </Form>
  )
}
