import { currentLocale } from '#i18n/locale.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { emit, listen } from '#shared/events.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { isRecord } from '#shared/records.ts'

/** The message with which the assistant of a computer greets a new user. */
export const onboardingWelcomeId = 'workspace-welcome-v1'

const timeoutMs = 15_000
const everyMs = 30_000

export type OnboardingController = ComputerController &
  Pick<MultiNodeController, 'hosts' | 'onStatus' | 'status' | 'watchHost'>

/** How far the user has got; other fields go on untouched. */
interface OnboardingState {
  version: 1
  status?: unknown
}

const isOnboardingState = (value: unknown): value is OnboardingState => isRecord(value) && value.version === 1

const announceOnboarding = (detail: { account: string; host: string; state: OnboardingState }) =>
  emit('tovra:assistant-onboarding', detail)

/** Calls back for news about the computer while the same account is signed in. */
export function onOnboardingChanged(
  ctl: Pick<OnboardingController, 'account'>,
  host: string,
  callback: (state: OnboardingState) => void,
) {
  const { account } = ctl
  return listen('tovra:assistant-onboarding', (detail) => {
    const isOwn = detail.account === account && ctl.account === account && detail.host === host
    if (isOwn && isOnboardingState(detail.state)) callback(detail.state)
  })
}

/** Follows how the greeting on a computer stands. */
export function followOnboarding(
  ctl: OnboardingController,
  host: string,
  onState: (state: OnboardingState) => void,
  clock = systemClock,
) {
  const { account } = ctl
  let latest = ''
  let heard = 0
  const stopListening = onOnboardingChanged(ctl, host, (state) => {
    heard++
    latest = JSON.stringify(state)
    onState(state)
  })
  const attempts = whileOnline(ctl, clock, async (isWanted) => {
    if (!ctl.hosts.some(({ device, online }) => device === host && online)) return
    const heardBefore = heard
    const params = { locale: currentLocale() }
    const state = await computerOf(ctl, host).command('workspace.onboarding.get', params, timeoutMs)
    if (!isWanted() || heard !== heardBefore || !isOnboardingState(state)) return
    if (JSON.stringify(state) === latest) onState(state)
    else announceOnboarding({ account, host, state })
  })
  const stopWatching = ctl.watchHost(host, {
    sessions({ world, sessionId = mainWorkspaceSessionId }) {
      if (world === 'workspace' && sessionId === mainWorkspaceSessionId) void attempts.now()
    },
  })
  return () => {
    stopListening()
    stopWatching()
    attempts.stop()
  }
}

/** Tells the computer, until it has heard, that the user has seen the greeting. */
export function reportOnboardingSeen(
  ctl: OnboardingController,
  host: string,
  onReported: () => void,
  clock = systemClock,
) {
  const { account } = ctl
  const attempts = whileOnline(ctl, clock, async (isWanted) => {
    const params = { messageId: onboardingWelcomeId }
    const state = await computerOf(ctl, host).command('workspace.onboarding.seen', params, timeoutMs)
    if (!isWanted() || !isOnboardingState(state)) return
    attempts.stop()
    onReported()
    announceOnboarding({ account, host, state })
  })
  return attempts.stop
}

/**
 * Tries at once, twice a minute, and whenever the connection changes or the app comes back, but only while there
 * is a connection and the user looks. Failures are made up for by the next attempt.
 */
function whileOnline(
  ctl: OnboardingController,
  clock: Clock,
  attempt: (isWanted: () => boolean) => Promise<void>,
) {
  const { account } = ctl
  let isStopped = false
  let isBusy = false
  const isWanted = () => !isStopped && ctl.account === account

  const now = async () => {
    if (isBusy || !isWanted() || document.hidden || ctl.status !== 'online') return
    isBusy = true
    await attempt(isWanted).catch(() => {})
    isBusy = false
  }
  const stops = [
    clock.every(everyMs, now),
    ctl.onStatus(now),
    onAppActiveChange((isActive) => isActive && void now()),
  ]
  queueMicrotask(now)
  return {
    now,
    stop() {
      isStopped = true
      for (const stop of stops) stop()
    },
  }
}
