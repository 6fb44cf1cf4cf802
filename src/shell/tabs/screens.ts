import { lazy } from 'react'

/** The screens that tabs show, each fetched when it is first needed. */
const modules = {
  assistant: () => import('../hosts/AssistantMainChat.tsx'),
  me: () => import('#account/me/MeTab.tsx'),
}

export const AssistantMainChat = lazy(async () => ({
  default: (await modules.assistant()).AssistantMainChat,
}))
export const MeTab = lazy(async () => ({ default: (await modules.me()).MeTab }))

/** Fetches all of them ahead, so that a tab's first visit doesn't wait. */
export const prepareScreens = () => Promise.allSettled(Object.values(modules).map((load) => load()))
