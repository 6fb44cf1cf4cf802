import type { ComponentType, ReactNode } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

/** What can lie over a conversation: files of its computer, its assistant's settings and skills. */
type ConversationPage = 'files' | 'settings' | 'skills'

export const conversationPages = () => new OpenPages<ConversationPage>((page) => page)

export interface ConversationPageProps {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  pages: OpenPages<ConversationPage>
  onUnregisterCloud?: () => void
  onBack: () => void
}

const load = () => import('./pages.tsx')

const components: Record<ConversationPage, ComponentType<ConversationPageProps>> = {
  files: pageOnDemand(async () => (await load()).FilesPage),
  settings: pageOnDemand(async () => (await load()).SettingsPage),
  skills: pageOnDemand(async () => (await load()).SkillsPage),
}

interface Props extends Omit<ConversationPageProps, 'onBack'> {
  /** The conversation. */
  children: ReactNode
}

/** The conversation, or the page that was opened from it and now stands in its place. */
export const ConversationPages = ({ children, ...props }: Props) => (
  <PageStack
    list={children}
    pages={props.pages}
    slides
    render={(page, onBack) => {
      const Page = components[page]
      return <Page {...props} onBack={onBack} />
    }}
  />
)
