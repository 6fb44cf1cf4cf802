/*
 * Ties the session keeper to the controller's status, starts the restore of the stored sign-in and
 * draws one of three screens: the form, a centred notice or the signed-in app. Status reports go
 * to the keeper, while the screen follows from the session facts as `sessionView` sorts them.
 */
import { useEffect } from 'react'
import { LoginScreen } from '#account/login/LoginScreen.tsx'
import { useTr } from '#i18n/locale.ts'
import { credentialStore } from '#platform/credentialStore.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Fetched } from '#ui/panes/Fetched.tsx'
import { AddToHomeScreenPrompt } from '../prompts/AddToHomeScreenPrompt.tsx'
import { appSession } from './appSession.ts'
import { CenterNotice } from './CenterNotice.tsx'
import { signedInApp } from './fetchedApp.ts'
import { signOutNotes } from './forgetAccount.ts'
import { OutageBanner } from './OutageBanner.tsx'
import { sessionView } from './sessionView.ts'
import { useAccountKey } from './useAccountKey.ts'
import { useAppMachinery } from './useAppMachinery.ts'
import { useLoginConfigs } from './useLoginConfigs.ts'
import { useSessionFacts } from './useSessionFacts.ts'

/**
 * Kept untranslated and passed through `tr` while rendering, since a module constant is evaluated
 * only once.
 */
const noticeTexts = {
  restoring: '正在恢复登录…',
  connecting: '正在连接中继…',
  lost: '连接已断开',
} as const

/** Keeps the session for as long as the app runs and shows what its state calls for. */
export function SessionShell() {
  const tr = useTr()
  const session = appSession()
  const { ctl, keeper } = session
  const facts = useSessionFacts(session)
  const account = useAccountKey(ctl)
  const loginConfig = useLoginConfigs(ctl, facts.status)
  useAppMachinery(ctl, facts)

  useEffect(() => {
    if (facts.status === 'pending') void ctl.fetchHosted()
  }, [ctl, facts.status])
  const connected = isLinked(facts.status)
  // Depends on the boolean, not the status: moving between two linked statuses welcomes nobody
  // again, a drop and a new link does.
  useEffect(() => {
    if (connected) signOutNotes.welcome(accountKeyOf(ctl))
  }, [ctl, connected])
  // Subscribes before the load begins, so that a status reported meanwhile reaches the keeper.
  // Should the effect run again, the keeper's own flag stops a second restore.
  useEffect(() => {
    const stop = ctl.onStatus((status) => void keeper.statusChanged(status))
    // A slow start doesn't wait for what is stored, but the restore does.
    void credentialStore.load().then(() => keeper.restore())
    return stop
  }, [ctl, keeper])

  // The form gets the controller only after the wait for earlier forgetting, which could otherwise
  // take what the next account writes.
  const controller = async () => {
    await signOutNotes.forgotten()
    return ctl
  }
  const view = sessionView(facts)
  if (view.kind === 'sign-in') {
    return (
      <div className="app">
        <LoginScreen
          controller={controller}
          denied={view.denied}
          notice={facts.notice}
          overlay={<AddToHomeScreenPrompt />}
        />
      </div>
    )
  }
  if (view.kind === 'notice') {
    const lost = view.notice === 'lost'
    return (
      <CenterNotice
        text={tr(noticeTexts[view.notice])}
        busy={!lost}
        {...(lost && {
          note: tr('与中继的连接中断了。'),
          action: <Button onClick={() => ctl.close()}>{tr('返回登录')}</Button>,
        })}
      />
    )
  }
  // The banner has its own slot before `Fetched`, so its coming and going doesn't remount the app.
  return (
    <div className="app">
      {view.banner && <OutageBanner offline={view.banner === 'offline'} />}
      <Fetched
        screen={signedInApp}
        waiting={<CenterNotice text="" busy />}
        ctl={ctl}
        account={account}
        connected={connected}
        loginConfig={loginConfig}
      />
    </div>
  )
}
