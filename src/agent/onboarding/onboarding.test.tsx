/*
 * Tests the reading and reporting of the onboarding state, through the hooks in a rendered
 * component and directly through the functions beneath them. The controller is a fake whose
 * command answers as each test decides. Tests of repeated attempts pass a manual clock, so that
 * waiting costs no real time.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { ManualClock } from '#platform/manualClock.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import { followOnboarding, type OnboardingController, reportOnboardingSeen } from './onboarding.ts'
import { useAssistantOnboardingUnread, useMarkOnboardingSeen } from './useOnboarding.ts'

/** A controller whose computer answers with what `command` says. */
function controller(command: (method: string) => unknown) {
  let onStatus = () => {}
  const ctl = {
    ...testReach('ann').ctl,
    status: 'online',
    hosts: [{ device: 'mac', online: true }],
    command: vi.fn(async (method: string) => command(method)),
    // Only the latest listener is kept. It is called through an arrow function, so a test reaches
    // the one registered after the controller was made.
    onStatus(listener: () => void) {
      onStatus = listener
      return () => {}
    },
    watchHost: () => () => {},
  }
  return { ctl: ctl as typeof ctl & OnboardingController, statusChanges: () => onStatus() }
}

const unread = { version: 1, status: 'unread' }
const seen = { version: 1, status: 'seen' }

/**
 * A click stands for opening the assistant: it passes true to the hook that marks the greeting as
 * seen, while the label shows what the other hook tells.
 */
function Assistant({ ctl, host }: { ctl: OnboardingController; host: string }) {
  const [isOpen, setIsOpen] = useState(false)
  const isUnread = useAssistantOnboardingUnread(ctl, host)
  useMarkOnboardingSeen(ctl, host, isOpen)
  return (
    <button type="button" onClick={() => setIsOpen(true)}>
      {isUnread ? 'unread' : 'read'}
    </button>
  )
}

// The reading method goes on answering unread, so the change of the label must come from the
// report and not from a second reading.
test('the badge goes as soon as another screen reports the greeting as seen', async () => {
  const { ctl } = controller((method) => (method === 'workspace.onboarding.get' ? unread : seen))
  const screen = await render(<Assistant ctl={ctl} host="mac" />)
  await expect.element(screen.getByText('unread')).toBeVisible()
  await screen.getByRole('button').click()
  await expect.element(screen.getByText(/^read$/)).toBeVisible()
})

// The click matters here, since opening the assistant must not send a report either.
test('an assistant in the cloud is never asked', async () => {
  const { ctl } = controller(() => unread)
  const screen = await render(<Assistant ctl={ctl} host="cloud-1" />)
  await screen.getByRole('button', { name: 'read' }).click()
  expect(ctl.command).not.toHaveBeenCalled()
})

// The replies are used up in order: a failure, an answer with version 2 and no status, and then
// seen. Only the third counts as heard, so there are three commands but a single call of
// onReported.
test('the report is repeated until the computer has heard it', async () => {
  const clock = new ManualClock()
  const replies: unknown[] = [Promise.reject(new Error('away')), { version: 2 }, seen]
  const { ctl, statusChanges } = controller(() => replies.shift())
  const onReported = vi.fn()
  reportOnboardingSeen(ctl, 'mac', onReported, clock)
  await clock.advance(30_000)
  expect(onReported).not.toHaveBeenCalled()
  // A status change is sent between the two waits, as when a connection comes back.
  statusChanges()
  await clock.advance(60_000)
  expect(onReported).toHaveBeenCalledOnce()
  expect(ctl.command).toHaveBeenCalledTimes(3)
})

test('nothing is asked while the computer is away, and nothing is told after a change of account', async () => {
  const clock = new ManualClock()
  const { ctl } = controller(() => unread)
  const onState = vi.fn()
  Object.assign(ctl, { hosts: [{ device: 'mac', online: false }] })
  followOnboarding(ctl, 'mac', onState, clock)
  await clock.advance(30_000)
  expect(ctl.command).not.toHaveBeenCalled()

  Object.assign(ctl, { hosts: [{ device: 'mac', online: true }] })
  // The account changes while the command is under way, so the answer belongs to the earlier
  // account. It must not reach onState, although unread would be a valid state.
  ctl.command.mockImplementation(async () => {
    Object.assign(ctl, { account: 'bob' })
    return unread
  })
  await clock.advance(30_000)
  expect(ctl.command).toHaveBeenCalledOnce()
  expect(onState).not.toHaveBeenCalled()
})
