/*
 * Puts the settings list and the pages opened from it into one stack, with the sheet for deleting
 * the account on top. The open pages live in the layers store that the parent hands in; this
 * component subscribes to it, turns each page name into an element and gives it the props to open
 * the next page or go back. Deletion is kept apart from that stack, as it can be started from two
 * different pages.
 */
import type { ReactNode } from 'react'
import { AiConsentSettingsPage } from '#account/consent/AiConsentSettingsPage.tsx'
import { ReferralPage } from '#account/credits/referral/ReferralPage.tsx'
import { RechargePage } from '#account/credits/topUp/RechargePage.tsx'
import { UsageStatsPage } from '#account/credits/usage/UsageStatsPage.tsx'
import { SubAccountsPage } from '#account/members/SubAccountsPage.tsx'
import { AccountSecurityPage } from '#account/security/AccountSecurityPage.tsx'
import type { DeletedAccount } from '#account/security/accountDeletion.ts'
import { KnowledgeBasePage } from '#hosts/knowledge/KnowledgeBasePage.tsx'
import { SkillsManager } from '#hosts/skills/SkillsManager.tsx'
import { useTr } from '#i18n/locale.ts'
import { BlockedUsersPage } from '#people/contacts/BlockedUsersPage.tsx'
import { MyPetPage } from '#pet/settings/MyPetPage.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import type { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import { useStore } from '#ui/useStore.ts'
import { AccountDeletionSheet } from './account/AccountDeletionSheet.tsx'
import { AccountPage } from './account/AccountPage.tsx'
import { MediaCachePage } from './cache/MediaCachePage.tsx'
import { ChatSettingsPage } from './chat/ChatSettingsPage.tsx'
import { ProductGuidePage } from './guide/ProductGuidePage.tsx'
import { MeHome } from './home/MeHome.tsx'
import type { MePage, MePageProps } from './pages.ts'
import { ProfileEditor } from './profile/ProfileEditor.tsx'
import { ProfileFieldEditor } from './profile/ProfileFieldEditor.tsx'
import { ServiceDirectoryPage } from './sections/ServiceDirectoryPage.tsx'
import { PreferencesPage } from './settings/PreferencesPage.tsx'
import { VersionPage } from './update/VersionPage.tsx'

interface Props {
  ctl: MultiNodeController
  /**
   * The open pages, from the lowest to the topmost. They belong to the caller, so the stack isn't
   * tied to the life of this component.
   */
  layers: OpenPages<MePage>
  /** Whether all that is under way with assistants may end. */
  mayEnd: () => Promise<boolean>
  /**
   * Passed both to the account page and to the deletion sheet.
   */
  onSignOut: () => void
  /** The account is gone for good. */
  onDeleted: (deleted: DeletedAccount) => void
}

/** Lists that lead on to other pages; of two that lie one over the other, neither is swiped away. */
const lists: ReadonlySet<MePage> = new Set(['preferences', 'directory', 'usage', 'account', 'about'])

/** Pages that answer Back themselves, as the swipe then is: they close something first, or save it. */
const answering: ReadonlySet<MePage> = new Set([
  'skills',
  'knowledge',
  'subs',
  'security',
  'profile-nickname',
  'profile-region',
  'profile-bio',
])

/** The user's account, with everything that can be set. */
export function MeTab({ ctl, layers, mayEnd, onSignOut, onDeleted }: Props) {
  const tr = useTr()
  // Subscribing here draws the tab anew when pages open or close; both the over prop and the swipe
  // rule below depend on this list.
  const { open } = useStore(layers)
  const deletion = useOver()
  const openDeletion = () => deletion.open(true)

  // What a page needs to know of its place in the stack. With preferences and chat open,
  // preferences gets chat as its over, chat gets undefined, and the list at the bottom, which has
  // no page name, gets preferences.
  const propsOf = (page: MePage | undefined, onBack: () => void): MePageProps => ({
    ctl,
    // Says from which page the next one is opened, and undefined stands for the list at the
    // bottom.
    onOpen: (next) => layers.openFrom(page, next),
    over: page ? open[open.indexOf(page) + 1] : open[0],
    onBack,
  })
  // Being a Record over MePage, this fails to type-check until a new page has its entry. The two
  // sets above give no such warning: a page in neither of them can be swiped away.
  const pages: Record<MePage, (props: MePageProps) => ReactNode> = {
    preferences: (props) => <PreferencesPage {...props} />,
    directory: (props) => <ServiceDirectoryPage {...props} />,
    // This page stays open beneath the deletion sheet, unlike the security page further down.
    account: (props) => <AccountPage {...props} onSignOut={onSignOut} onDelete={openDeletion} />,
    about: (props) => <VersionPage {...props} />,
    guide: (props) => <ProductGuidePage {...props} />,
    chat: (props) => <ChatSettingsPage {...props} />,
    // Takes just these two props, so nothing about the stack reaches it.
    blocked: ({ ctl, onBack }) => <BlockedUsersPage ctl={ctl} onBack={onBack} />,
    profile: (props) => <ProfileEditor {...props} />,
    'profile-nickname': (props) => <ProfileFieldEditor {...props} field="nickname" />,
    'profile-region': (props) => <ProfileFieldEditor {...props} field="region" />,
    'profile-bio': (props) => <ProfileFieldEditor {...props} field="bio" />,
    security: (props) => (
      <AccountSecurityPage
        {...props}
        onDeleteAccount={() => {
          // The page leaves the stack before the sheet opens, so closing the sheet doesn't lead
          // back to it.
          layers.close('security')
          openDeletion()
        }}
      />
    ),
    'ai-providers': (props) => <AiConsentSettingsPage {...props} />,
    cache: (props) => <MediaCachePage {...props} />,
    recharge: (props) => <RechargePage {...props} />,
    usage: (props) => <UsageStatsPage {...props} />,
    referral: (props) => <ReferralPage {...props} />,
    subs: (props) => <SubAccountsPage {...props} />,
    // The world is fixed here; the page has no say in it through the stack.
    skills: (props) => <SkillsManager {...props} world="workspace" />,
    knowledge: ({ ctl, onBack }) => <KnowledgeBasePage ctl={ctl} onBack={onBack} />,
    pet: ({ ctl, onBack }) => <MyPetPage ctl={ctl} onBack={onBack} />,
  }
  // The list at the bottom gets an empty onBack, as nothing lies beneath it. For swiping, a page
  // from lists must be the sole open one: with account alone it can be swiped, with account and
  // security open neither can, the first because two are open, the second because it answers Back
  // itself. With preferences and chat open, chat can still be swiped.
  return (
    <>
      <PageStack
        list={<MeHome {...propsOf(undefined, () => {})} mayEnd={mayEnd} />}
        pages={layers}
        render={(page, back) => pages[page](propsOf(page, back))}
        canSwipe={(page) => (lists.has(page) ? open.length === 1 : !answering.has(page))}
        beside="beneath"
        empty={<SplitEmptyPane scene="profile" title={tr('从左侧选择一项服务')} />}
      />
      <Opened over={deletion}>
        {(_, close) => (
          <AccountDeletionSheet ctl={ctl} close={close} onDeleted={onDeleted} onSignOut={onSignOut} />
        )}
      </Opened>
    </>
  )
}
