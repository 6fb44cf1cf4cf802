import { miniAppsScreen } from '#miniapps/host/fetchedMiniApps.ts'
import { fetchAhead } from '#platform/builtModules.ts'
import { keyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { FetchedScreen } from '#ui/panes/Fetched.tsx'
import { lastTabKey, type MainTabId, parseStoredTab } from './mainTabs.ts'

export const assistantMainChat = new FetchedScreen(
  async () => (await import('#agent/main/AssistantMainChat.tsx')).AssistantMainChat,
)

export const cloudLastChat = new FetchedScreen(
  async () => (await import('#agent/main/CloudLastChatPreview.tsx')).CloudLastChatPreview,
)

export const hostSessionList = new FetchedScreen(
  async () => (await import('#agent/sessions/HostSessionList.tsx')).HostSessionList,
)

export const colleagueDirectory = new FetchedScreen(
  async () => (await import('#colleagues/directory/ColleagueDirectory.tsx')).ColleagueDirectory,
)

export const colleagueChat = new FetchedScreen(
  async () => (await import('#agent/colleague/ColleagueChat.tsx')).ColleagueChat,
)

export const mobileIm = new FetchedScreen(async () => (await import('#im/MobileIM.tsx')).MobileIM)

export const meTab = new FetchedScreen(async () => (await import('#me/MeTab.tsx')).MeTab)

export const claudeTab = new FetchedScreen(
  async () => (await import('#agent/claude/ClaudeTab.tsx')).ClaudeTab,
)

export const hostedChatTab = new FetchedScreen(
  async () => (await import('#agent/hosted/HostedChatTab.tsx')).HostedChatTab,
)

/** What a tab begins with. The computers come with the shell. */
const firstScreens: Partial<Record<MainTabId, { prepare(): Promise<void> }>> = {
  workspace: assistantMainChat,
  colleagues: colleagueDirectory,
  im: mobileIm,
  me: meTab,
  claude: claudeTab,
  chat: hostedChatTab,
}

/** Fetches what the tab that was shown last begins with. */
export const prepareLastTab = () => firstScreens[parseStoredTab(keyValue.get(lastTabKey))]?.prepare()

/** Fetches them ahead, one after the other: the tab that somebody taps meanwhile doesn't wait for all. */
export async function prepareScreens() {
  for (const screen of [
    assistantMainChat,
    mobileIm,
    hostSessionList,
    colleagueDirectory,
    meTab,
    cloudLastChat,
    miniAppsScreen,
  ])
    await screen.prepareAhead()
}

/** Has the conversation with the assistant that opens first ready for the tap. */
export async function prepareAssistant(ctl: MultiNodeController, device: string) {
  const prepare = async () => {
    const { prepareAssistantChat } = await fetchAhead(() => import('#agent/chat/prepareAssistantChat.ts'))
    await prepareAssistantChat(ctl, device)
  }
  await prepare().catch(() => {})
}
