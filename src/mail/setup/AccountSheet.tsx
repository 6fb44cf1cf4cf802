/*
 * Draws the sheet in which a mailbox is added or changed, from the snapshot of the AccountForm it
 * is given. It keeps no field values of its own: inputs go to form.write, buttons to the form's
 * async methods, and what these change in the store comes back through useStore. isForServers
 * picks what the main button does, which is either to enter servers in the phone's form or to save
 * with the password typed here. The form is open as long as the sheet is mounted, and SignInAgain
 * reads the same store for accounts that can sign in in the browser.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useLedAwayQuestion } from '#ui/layers/leaving.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { mailProviderDomains } from '../icons/providers.ts'
import { type AccountForm, isForServers } from './AccountForm.ts'
import styles from './AccountSheet.module.css'
import { DesktopHint } from './DesktopHint.tsx'
import { IconEditor } from './IconEditor.tsx'
import { providerChoices } from './providerChoices.ts'
import { QuickProviders } from './QuickProviders.tsx'

interface Props {
  /**
   * Only handed on to DesktopHint, which finds the computers in it.
   */
  ctl: MultiNodeController
  /**
   * Its account decides the mode: with one the sheet changes that account, without one it adds a
   * mailbox.
   */
  form: AccountForm
  /**
   * DesktopHint calls this too, before a computer's screen opens.
   */
  onClose: Close
}

/**
 * Addresses and passwords have to arrive exactly as typed, so the keyboard must not capitalize or
 * correct them.
 */
const plain = { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false } as const

/** Adds a mailbox, or changes one. */
export function AccountSheet({ ctl, form, onClose }: Props) {
  const tr = useTr()
  const view = useStore(form)
  const { authMethod, credential, email, error, info, isBusy, isLost, isPicking, isWaiting, label } = view
  const { account, canEnterServers } = form
  // A new account with the hint 'custom' on a phone that can enter servers gives true: the main
  // button then calls enterServers and the password field is gone. With the hint 'auto' it is
  // false, and save needs the password.
  const entersServers = isForServers(form, view)
  const confirm = useConfirm()
  // form.open answers with its own cleanup, so unmounting blanks the password and stops a sign-in
  // that is still waiting.
  useEffect(form.open, [form])
  // An account that is new or localOnly has both values from the constructor, so this is false for
  // it from the start; for others it holds until both have been learned.
  useRetries(!view.areServersKnown || !authMethod, form.open)
  // A typed password and a running sign-in are what the form's cleanup throws away.
  useLedAwayQuestion(isWaiting || credential !== '', () =>
    confirm({ message: tr('邮箱设置还没保存，离开后需要重新填写。确定离开？'), confirmText: tr('离开') }),
  )

  // Picking an icon is left out, so the text fields can still be edited meanwhile; the form's own
  // check does count it and refuses a save or a sign-in.
  const isTaken = isBusy || isWaiting
  // False as well while authMethod is still unknown, so no password field shows up for an account
  // that may turn out to use OAuth.
  const hasPassword = authMethod === 'password'
  // An existing account with servers entered by hand isn't local by that alone; it must be
  // localOnly too.
  const isLocal = entersServers && (!account || Boolean(account.localOnly))
  // An existing account may leave the password blank, because save then sends none and the stored
  // one stays.
  const lacksPassword = !account && !entersServers && !credential
  // Both ways of saving wait for areServersKnown, since enterServers passes on the version that
  // was read with the servers.
  const isIncomplete = !email.trim() || lacksPassword || !view.areServersKnown
  const domain = Object.entries(mailProviderDomains).find(([id]) => id === view.providerHint)?.[1][0]
  const title = tr(account ? '编辑邮箱' : '添加邮箱')
  // Closing is barred while isBusy but not while isWaiting: leaving then ends the sign-in through
  // the cleanup of form.open.
  return (
    <Sheet
      title={title}
      close={onClose}
      mayClose={() => !isBusy}
      tall
      controls={<IconButton icon="close" label={tr('关闭')} disabled={isBusy} onClick={onClose} />}
      foot={
        <div className={styles.foot}>
          {info && <Notice>{info}</Notice>}
          {error && <Notice tone="danger">{error}</Notice>}
          <Button size="tall" disabled={isBusy} onClick={onClose}>
            {tr('取消')}
          </Button>
          <Button
            kind="primary"
            size="tall"
            busy={isBusy}
            disabled={isPicking || isWaiting || isIncomplete}
            onClick={() => void (entersServers ? form.enterServers() : form.save())}
          >
            {tr(isBusy ? '正在保存…' : entersServers ? '设置收发服务器' : '保存并同步')}
          </Button>
        </div>
      }
    >
      {!account && <QuickProviders form={form} />}
      {isWaiting && (
        <div role="status" className={styles.waiting}>
          <Spinner />
          {tr('请在浏览器中完成授权；完成后这里会自动更新，无需粘贴令牌。')}
        </div>
      )}
      <TextField
        label={tr('邮箱')}
        {...plain}
        inputMode="email"
        autoComplete="off"
        placeholder={`name@${domain ?? 'example.com'}`}
        value={email}
        disabled={account !== undefined}
        readOnly={isTaken}
        onChange={(email) => form.write({ email })}
      />
      <TextField
        label={tr('名称')}
        placeholder={tr('工作 / 个人（可选）')}
        value={label}
        readOnly={isTaken}
        onChange={(label) => form.write({ label })}
      />
      <Field label={tr('服务商')}>
        <SelectSheet<string>
          ariaLabel={tr('服务商')}
          value={view.providerHint}
          options={providerChoices.map(({ value, label }) => ({ value, label: tr(label) }))}
          disabled={isTaken}
          onChange={(providerHint) => form.write({ providerHint })}
        />
      </Field>
      {canEnterServers && !entersServers && hasPassword && (
        <div className={styles.servers}>
          <Button
            wide
            size="tall"
            icon="settings"
            disabled={isTaken || isPicking}
            onClick={() => void form.enterServers()}
          >
            {tr('手动设置收发服务器')}
          </Button>
        </div>
      )}
      {account && view.hasServers && view.canRestore && !account.localOnly && (
        <div className={styles.servers}>
          <Button wide size="tall" disabled={isBusy} onClick={() => void form.restoreServers()}>
            {tr('恢复账号默认设置')}
          </Button>
        </div>
      )}
      {!entersServers && hasPassword && (
        <TextField
          label={tr('授权码')}
          {...plain}
          type="password"
          autoComplete="new-password"
          placeholder={tr(account && !isLost ? '留空保留现有密码' : '客户端专用授权码')}
          value={credential}
          readOnly={isTaken}
          onChange={(credential) => form.write({ credential })}
        />
      )}
      <IconEditor form={form} isLocal={isLocal} />
      <SignInAgain form={form} />
      <p className={styles.hint}>
        {tr(isLocal ? '此邮箱的收发设置仅保存在本机。' : '凭据加密后随 Pemberlo 账号同步；不会提供给模型。')}
        {!canEnterServers && view.providerHint === 'custom' && ` ${tr('当前设备按邮箱域名发现收发服务器。')}`}
      </p>
      {hasPassword && (account || view.providerHint === 'custom') && (
        <DesktopHint
          ctl={ctl}
          canEnterServers={canEnterServers}
          disabled={isTaken || isPicking}
          onOpen={onClose}
        />
      )}
    </Sheet>
  )
}

/** For an account that the user has allowed the app in the browser. */
function SignInAgain({ form }: { form: AccountForm }) {
  const tr = useTr()
  const confirm = useConfirm()
  const { authMethod, isBusy, isWaiting, provider } = useStore(form)
  // The form learns a provider for an OAuth account, and for one with a lost password whose
  // provider can be told from its row. The latter gets the new sign-in without the button to
  // revoke.
  if (!form.account || !provider) return null
  // Passed on uncalled: form.revoke asks only if nothing else is running, and checks that again
  // after the answer, as something may have started meanwhile.
  const ask = () =>
    confirm({
      title: tr('撤销邮箱授权？'),
      message: tr('撤销后这个账号将无法收发邮件，账号和本地邮件记录会保留；继续使用需要重新授权。'),
      confirmText: tr('撤销授权'),
      danger: true,
    })
  return (
    <div className={styles.again}>
      <Button icon="refresh" disabled={isBusy || isWaiting} onClick={() => void form.authorize(provider)}>
        {tr('重新授权')}
      </Button>
      {authMethod === 'oauth2' && (
        <Button disabled={isBusy || isWaiting} onClick={() => void form.revoke(ask)}>
          {tr('撤销授权')}
        </Button>
      )}
    </div>
  )
}
