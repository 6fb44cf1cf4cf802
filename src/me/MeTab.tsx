import { useState } from 'react'
import { AiConsentSettingsPage } from '#account/consent/AiConsentSettingsPage.tsx'
import { AccountDeletionForm } from '#account/security/AccountDeletionForm.tsx'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useBackHandlerWhen, useOverlayOpen } from '#ui/back.ts'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { SplitDetailPane } from '#ui/panes/SplitDetailPane.tsx'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import { SplitHome } from '#ui/panes/SplitHome.tsx'
import { useSplitLeftWidth } from '#ui/panes/splitWidth.ts'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { MeHome, type MePage } from './MeHome.tsx'
import { MeSubpage } from './MeSubpage.tsx'
import styles from './MeTab.module.css'

interface Props {
  ctl: MultiNodeController
  onSignOut: () => void
  /** The account is gone for good. */
  onDeleted: () => void
}

/** The user's account, with everything that can be set. A page opens over the list or, with room, beside it. */
export function MeTab({ ctl, onSignOut, onDeleted }: Props) {
  const tr = useTr()
  const wide = useWideLayout()
  const split = useSplitLeftWidth()
  const [open, setOpen] = useState<MePage>()
  const close = () => setOpen(undefined)
  useOverlayOpen(open !== undefined && !wide)
  useBackHandlerWhen(open !== undefined, () => {
    close()
    return true
  })

  const home = <MeHome ctl={ctl} onOpen={setOpen} onSignOut={onSignOut} />
  const page =
    open === 'ai-providers' ? (
      <AiConsentSettingsPage ctl={ctl} onBack={close} />
    ) : (
      open === 'delete-account' && (
        <MeSubpage title={tr('注销账号')} onBack={close}>
          <AccountDeletionForm
            ctl={ctl}
            titled={false}
            onCancel={close}
            onDeleted={onDeleted}
            onRelogin={onSignOut}
          />
        </MeSubpage>
      )
    )
  if (wide) {
    return (
      <SplitHome split={split} list={home}>
        <SplitDetailPane selection={open} depth={open ? 1 : 0}>
          {page || <SplitEmptyPane scene="profile" title={tr('从左侧选择一项服务')} />}
        </SplitDetailPane>
      </SplitHome>
    )
  }
  return (
    <div className={styles.pages}>
      <KeepAlivePane active={!open} motion="pop">
        {home}
      </KeepAlivePane>
      {page && (
        <KeepAlivePane active motion="push">
          {page}
        </KeepAlivePane>
      )}
    </div>
  )
}
