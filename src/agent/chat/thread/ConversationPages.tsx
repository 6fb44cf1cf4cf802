/*
 * Draws a conversation together with the pages that can be opened over it. The caller keeps the
 * open pages in an `OpenPages` made by `conversationPages`, and passes it in. `PageStack` calls
 * `render` with a page's name, which selects both the title and the component.
 */
import type { ReactNode } from 'react'
import { RemoteFileBrowser } from '#hosts/folders/RemoteFileBrowser.tsx'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { ChatDetailPage } from '#ui/panes/ChatDetailPage.tsx'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

/** What can lie over a conversation: files of its computer, its assistant's settings and skills. */
export type ConversationPage = 'files' | 'settings' | 'skills'

export const conversationPages = () => new OpenPages<ConversationPage>((page) => page)

/**
 * Translated only when drawn, as this constant is evaluated once on loading. Both records are
 * keyed by `ConversationPage`, so a new page doesn't compile until it has a title and a component.
 */
const titles: Record<ConversationPage, string> = {
  files: '文件收发',
  settings: '助理设置',
  skills: '管理技能',
}

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  pages: OpenPages<ConversationPage>
  onUnregisterCloud?: () => void
  /** The conversation. */
  children: ReactNode
}

interface PageProps extends Omit<Props, 'children'> {
  onBack: () => void
}

/**
 * The dynamic import loads the page's module apart from this one. It yields the whole module, so
 * the named export is picked out of it.
 */
const AssistantSettingsPage = pageOnDemand(
  async () => (await import('#hosts/settings/AssistantSettingsPage.tsx')).AssistantSettingsPage,
)
const SkillsManager = pageOnDemand(
  async () => (await import('#hosts/skills/SkillsManager.tsx')).SkillsManager,
)

const components: Record<ConversationPage, (props: PageProps) => ReactNode> = {
  files: ({ ctl, chat, onBack }) => (
    <RemoteFileBrowser
      ctl={ctl}
      computerId={chat.binding.host}
      defaultCwd={chat.cwd}
      browseOnly
      onCancel={onBack}
    />
  ),
  // The skills open through the same `pages` that hold the settings, so both are managed by one
  // stack.
  settings: ({ ctl, chat, pages, onUnregisterCloud, onBack }) => (
    <AssistantSettingsPage
      ctl={ctl}
      host={chat.binding.host}
      onBack={onBack}
      onSkills={() => pages.open('skills')}
      onUnregisterCloud={onUnregisterCloud}
    />
  ),
  skills: ({ ctl, chat, onBack }) => (
    <SkillsManager ctl={ctl} world="workspace" hostDevice={chat.binding.host} onBack={onBack} />
  ),
}

/** The conversation, or the page that was opened from it and now stands in its place. */
export function ConversationPages({ children, ...props }: Props) {
  const tr = useTr()
  return (
    <PageStack
      list={children}
      pages={props.pages}
      slides
      render={(page, onBack) => {
        // The capital letter matters: JSX takes a lowercase name for an HTML tag. The components
        // are module constants, so redrawing doesn't remount an open page.
        const Page = components[page]
        return (
          <ChatDetailPage title={tr(titles[page])}>
            <Page {...props} onBack={onBack} />
          </ChatDetailPage>
        )
      }}
    />
  )
}
