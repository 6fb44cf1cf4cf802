import { type ComponentProps, type ComponentType, createElement, lazy, useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

/** A screen that is fetched when it is first needed, or ahead. */
class Screen<Props extends object> {
  #loaded: ComponentType<Props> | undefined
  readonly #later = lazy(() => this.prepare()) as unknown as ComponentType<Props>

  constructor(private readonly load: () => Promise<ComponentType<Props>>) {}

  async prepare() {
    this.#loaded = await this.load()
    return { default: this.#loaded }
  }

  /** What is there is drawn as it is: whatever React has to wait for, however shortly, it shows 300 ms later. */
  get component() {
    return this.#loaded ?? this.#later
  }
}

/** The same component for as long as it is drawn, also when the screen arrives meanwhile. */
const useScreen = <Props extends object>(screen: Screen<Props>) => useState(() => screen.component)[0]

const assistant = new Screen(
  async () => (await import('#agent/main/AssistantMainChat.tsx')).AssistantMainChat,
)
const me = new Screen(async () => (await import('#me/MeTab.tsx')).MeTab)

export const AssistantMainChat = (props: ComponentProps<typeof assistant.component>) =>
  createElement(useScreen(assistant), props)

export const MeTab = (props: ComponentProps<typeof me.component>) => createElement(useScreen(me), props)

/** Fetches all of them ahead, so that a tab's first visit doesn't wait. */
export const prepareScreens = () => Promise.allSettled([assistant.prepare(), me.prepare()])

/** Has the conversation with the assistant that opens first ready for the tap. */
export async function prepareAssistant(ctl: MultiNodeController, device: string) {
  const { prepareAssistantChat } = await import('#agent/chat/prepareAssistantChat.ts')
  await prepareAssistantChat(ctl, device).catch(() => {})
}
