/*
 * Combines the chat's sync state, its transcript and its binding into one condition and hands that
 * to `useMarkOnboardingSeen`, which is called on each render.
 */
import { type OnboardingController, onboardingWelcomeId } from '#agent/onboarding/onboarding.ts'
import { useMarkOnboardingSeen } from '#agent/onboarding/useOnboarding.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from './ConversationCoordinator.ts'

/** Lets the computer know once the user has its greeting before them. */
export function useGreetingSeen(ctl: OnboardingController, chat: ConversationCoordinator, paused: boolean) {
  const { binding, sync, transcript } = chat
  // A sync that has failed doesn't count as up to date, although nothing is syncing any more.
  const isUpToDate = useStore(sync, ({ syncing, failed }) => !syncing && !failed)
  const isGreeted = useStore(transcript, ({ messages }) =>
    messages.some(({ id, role }) => id === onboardingWelcomeId && role === 'assistant'),
  )
  useMarkOnboardingSeen(ctl, binding.host, binding.isMain && isGreeted && isUpToDate && !paused)
}
