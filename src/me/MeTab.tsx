import { type ReactNode, useState } from 'react'
import { AiConsentSettingsPage } from '#account/consent/AiConsentSettingsPage.tsx'
import { AccountSecurityPage } from '#account/security/AccountSecurityPage.tsx'
import { SkillsManager } from '#hosts/skills/SkillsManager.tsx'
import { useTr } from '#i18n/locale.ts'
import { BlockedUsersPage } from '#people/contacts/BlockedUsersPage.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import { AccountDeletionSheet } from './account/AccountDeletionSheet.tsx'
import { AccountPage } from './account/AccountPage.tsx'
import { MediaCachePage } from './cache/MediaCachePage.tsx'
import { ChatSettingsPage } from './chat/ChatSettingsPage.tsx'
import { ProductGuidePage } from './guide/ProductGuidePage.tsx'
import { MeHome } from './home/MeHome.tsx'
import { PageLayers } from './layers/PageLayers.tsx'
import { closePage, openPage, type PagePath } from './layers/pagePath.ts'
import type { MePage, MePageProps } from './pages.ts'
import { ProfileEditor } from './profile/ProfileEditor.tsx'
import { ProfileFieldEditor } from './profile/ProfileFieldEditor.tsx'
import { ServiceDirectoryPage } from './sections/ServiceDirectoryPage.tsx'
import { PreferencesPage } from './settings/PreferencesPage.tsx'
import { VersionPage } from './update/VersionPage.tsx'

interface Props {
  ctl: MultiNodeController
  onSignOut: () => void
  /** The account is gone for good. */
  onDeleted: () => void
}

/** The page of blocked people is moved by the layers, not by itself. */
const nothing = { current: null }

/** Pages with places of their own inside: there the swipe is a Back like any other. */
const ownPlaces: ReadonlySet<MePage> = new Set(['skills', 'security'])

/** The user's account, with everything that can be set. */
export function MeTab({ ctl, onSignOut, onDeleted }: Props) {
  const tr = useTr()
  const [path, setPath] = useState<PagePath<MePage>>([])
  const [isDeleting, setIsDeleting] = useState(false)
  const openDeletion = () => setIsDeleting(true)

  const propsOf = (page: MePage | undefined, onBack: () => void): MePageProps => ({
    ctl,
    onOpen: (next) => setPath((path) => openPage(path, next, page)),
    over: page && path[path.indexOf(page) + 1],
    onBack,
  })
  const pages: Record<MePage, (props: MePageProps) => ReactNode> = {
    preferences: (props) => <PreferencesPage {...props} />,
    directory: (props) => <ServiceDirectoryPage {...props} />,
    account: (props) => <AccountPage {...props} onSignOut={onSignOut} onDelete={openDeletion} />,
    about: (props) => <VersionPage {...props} />,
    guide: (props) => <ProductGuidePage {...props} />,
    chat: (props) => <ChatSettingsPage {...props} />,
    blocked: ({ ctl, onBack }) => <BlockedUsersPage ctl={ctl} pane under={nothing} onBack={onBack} />,
    profile: (props) => <ProfileEditor {...props} />,
    'profile-nickname': (props) => <ProfileFieldEditor {...props} field="nickname" />,
    'profile-region': (props) => <ProfileFieldEditor {...props} field="region" />,
    'profile-bio': (props) => <ProfileFieldEditor {...props} field="bio" />,
    security: (props) => <AccountSecurityPage {...props} onDeleteAccount={openDeletion} />,
    'ai-providers': (props) => <AiConsentSettingsPage {...props} />,
    cache: (props) => <MediaCachePage {...props} />,
    skills: (props) => <SkillsManager {...props} world="workspace" />,
  }
  return (
    <>
      <PageLayers
        list={<MeHome {...propsOf(undefined, () => {})} />}
        path={path}
        render={(page, back) => pages[page](propsOf(page, back))}
        onClose={(page) => setPath((path) => closePage(path, page))}
        canSwipe={(page) => !ownPlaces.has(page)}
        empty={<SplitEmptyPane scene="profile" title={tr('从左侧选择一项服务')} />}
      />
      {isDeleting && (
        <AccountDeletionSheet
          ctl={ctl}
          close={() => setIsDeleting(false)}
          onDeleted={onDeleted}
          onSignOut={onSignOut}
        />
      )}
    </>
  )
}
