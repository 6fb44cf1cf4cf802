/*
 * Puts the file browser, the assistant's settings and the skills manager each into a titled page
 * that stands in for the conversation. They take the computer from the conversation's binding and
 * are left through the onBack they are handed. One dynamic import in ConversationPages loads all
 * three together.
 */
import { RemoteFileBrowser } from '#hosts/folders/RemoteFileBrowser.tsx'
import { AssistantSettingsPage } from '#hosts/settings/AssistantSettingsPage.tsx'
import { SkillsManager } from '#hosts/skills/SkillsManager.tsx'
import { useTr } from '#i18n/locale.ts'
import { ChatDetailPage } from '#ui/panes/ChatDetailPage.tsx'
import type { ConversationPageProps } from './ConversationPages.tsx'

export function FilesPage({ ctl, chat, onBack }: ConversationPageProps) {
  const tr = useTr()
  const { binding, cwd } = chat
  return (
    <ChatDetailPage title={tr('文件收发')}>
      <RemoteFileBrowser ctl={ctl} computerId={binding.host} defaultCwd={cwd} browseOnly onCancel={onBack} />
    </ChatDetailPage>
  )
}

/**
 * Skills open through the same OpenPages that the conversation's page stack draws from, so that
 * stack renders them, not this page.
 */
export function SettingsPage({ ctl, chat, pages, onUnregisterCloud, onBack }: ConversationPageProps) {
  const tr = useTr()
  return (
    <ChatDetailPage title={tr('助理设置')}>
      <AssistantSettingsPage
        ctl={ctl}
        host={chat.binding.host}
        onBack={onBack}
        onSkills={() => pages.open('skills')}
        onUnregisterCloud={onUnregisterCloud}
      />
    </ChatDetailPage>
  )
}

export function SkillsPage({ ctl, chat, onBack }: ConversationPageProps) {
  const tr = useTr()
  return (
    <ChatDetailPage title={tr('管理技能')}>
      <SkillsManager ctl={ctl} world="workspace" hostDevice={chat.binding.host} onBack={onBack} />
    </ChatDetailPage>
  )
}
