/*
 * Draws the tabs inside the voice call provider and, beside them, the prompts and the update
 * modal. Two identities decide what survives a change: `account` is the key of the tabs, so a new
 * value discards their state, while the provider sits above that key and follows the person
 * instead. The prompts carry no key and stay mounted when the account changes. Signing out at the
 * identity gate passes through `askToSignOut`, whereas a deleted account is left without a
 * question.
 */
import { AiConsentHost } from '#account/consent/AiConsentHost.tsx'
import { PrivacyGuide } from '#account/consent/PrivacyGuide.tsx'
import { QuickLoginPrompt } from '#account/login/links/QuickLoginPrompt.tsx'
import { VoiceCallProviderRoot } from '#calls/ui/VoiceCallProvider.tsx'
import '#me/fontScale.ts'
import { IdentityGate } from '#account/security/IdentityGate.tsx'
import { AppUpdateModal } from '#me/update/AppUpdateModal.tsx'
import type { LoginConfigResult } from '#relay/http/loginConfig.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { BackgroundPermissionPrompt } from '../prompts/BackgroundPermissionPrompt.tsx'
import { NotificationPermissionPrompt } from '../prompts/NotificationPermissionPrompt.tsx'
import { MainTabShell } from '../tabs/MainTabShell.tsx'
import { askToSignOut } from './askToSignOut.ts'
import { leaveDeletedAccount } from './logout.ts'
import styles from './SignedInApp.module.css'
import { usePersonKey } from './useAccountKey.ts'

interface Props {
  ctl: MultiNodeController
  /** Another account, user or relay starts with fresh tabs. */
  account: string
  /**
   * Reaches only the privacy guide and the AI consent host.
   */
  connected: boolean
  loginConfig: LoginConfigResult | undefined
}

/** The app of a signed-in person, with the questions that the account may have to answer first. */
export function SignedInApp({ ctl, account, connected, loginConfig }: Props) {
  // A call goes on in another region of the same person's.
  const person = usePersonKey(ctl)
  // Handed to `askToSignOut`, which calls it only when unsent messages or unfinished uploads would
  // be lost.
  const confirm = useConfirm()
  return (
    <>
      <VoiceCallProviderRoot ctl={ctl} accountKey={person}>
        <MainTabShell key={account} ctl={ctl} />
      </VoiceCallProviderRoot>
      <div className={styles.questions}>
        <BackgroundPermissionPrompt />
        <NotificationPermissionPrompt />
        <IdentityGate
          ctl={ctl}
          onLogout={() => void askToSignOut(ctl, confirm)}
          onDeleted={(deleted) => leaveDeletedAccount(ctl, deleted)}
        />
        <QuickLoginPrompt ctl={ctl} />
        <PrivacyGuide ctl={ctl} connected={connected} config={loginConfig} />
        <AiConsentHost ctl={ctl} connected={connected} />
      </div>
      <AppUpdateModal ctl={ctl} />
    </>
  )
}
