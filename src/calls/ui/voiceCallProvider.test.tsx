/*
 * Runs the real provider with two small chats as callers, while the call screen is replaced by
 * buttons for its callbacks and a region whose label spells out its props. A click in a chat goes
 * through `useVoiceCall` to the provider, and the tests read the outcome from that label. Consent
 * and the save queue are replaced by functions that all tests share, so what one test changes or
 * counts can show up in the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { VoiceCallSessionProps } from './session/VoiceCallSession.tsx'
import type { VoiceCallDial } from './VoiceCallDial.ts'
import { MobileVoiceCallProvider } from './VoiceCallProvider.tsx'
import { useVoiceCall } from './voiceCall.ts'

/**
 * Calls of `vi.mock` are lifted above the imports, so what their factories use has to be hoisted
 * too.
 */
const consent = vi.hoisted(() => ({ accepted: true, ask: vi.fn<() => Promise<boolean>>() }))
vi.mock('#shared/account/aiConsent.ts', async (load) => ({
  ...(await load<object>()),
  // Read at each call, not when the module loads, so a test can switch `accepted` afterwards.
  aiConsentAccepted: () => consent.accepted,
  ensureAiConsent: consent.ask,
}))
const { othersWrote, resumeAll } = vi.hoisted(() => ({
  othersWrote: vi.fn(),
  resumeAll: vi.fn(async () => {}),
}))
vi.mock('../save/CallSaveQueue.ts', () => ({ callSaveQueue: { othersWrote, resumeAll } }))
vi.mock('../save/sheet/CallSaveSheet.tsx', () => ({ CallSaveSheet: () => null }))
vi.mock('./session/VoiceCallSession.tsx', () => ({
  // With `minimized` and `isAsked` both set, the label for mia reads 'mia minimised asked'.
  VoiceCallSession: ({
    name,
    minimized,
    isAsked,
    onEarChange,
    onMinimize,
    onEnd,
    onClose,
  }: VoiceCallSessionProps) => (
    <section aria-label={`${name}${minimized ? ' minimised' : ''}${isAsked ? ' asked' : ''}`}>
      <button type="button" onClick={() => onEarChange(true)}>
        to the ear
      </button>
      <button type="button" onClick={() => onEarChange(false)}>
        aloud
      </button>
      <button type="button" onClick={onMinimize}>
        minimise
      </button>
      <button type="button" onClick={onEnd}>
        end
      </button>
      <button type="button" onClick={onClose}>
        close
      </button>
    </section>
  ),
}))

// The provider writes the voice of a call to `localStorage`, and one test turns the consent off;
// both would leak into the next test.
beforeEach(() => {
  localStorage.clear()
  consent.accepted = true
})

const phone = () => {
  const listeners: (() => void)[] = []
  // Unsubscribing does nothing here, so `restoreLink` reaches each listener that was ever added to
  // this controller.
  const onLinkRestored = (listener: () => void) => {
    listeners.push(listener)
    return () => {}
  }
  return {
    ctl: { onLinkRestored } as unknown as MultiNodeController,
    restoreLink: () => listeners.forEach((listener) => void listener()),
  }
}

const dial = (name: string): VoiceCallDial => ({
  name,
  host: 'pc',
  sessionId: 's1',
  cwd: '',
  history: [],
  voiceId: `voice of ${name}`,
})

/**
 * `asks(true)` runs at the click itself and the function that it returns 300 ms later, so a
 * question stands open just long enough for the label to be seen.
 */
function Chat({ name }: { name: string }) {
  const { active, asks, minimize, restore, start } = useVoiceCall()
  return (
    <>
      <button type="button" onClick={() => start(dial(name))}>
        call {name}
      </button>
      <button type="button" onClick={minimize}>
        see {name}
      </button>
      <button type="button" onClick={() => setTimeout(asks(true), 300)}>
        {name}’s task asks
      </button>
      {active && (
        <button type="button" onClick={restore}>
          back
        </button>
      )}
    </>
  )
}

const page = (ctl: MultiNodeController) => (
  <MobileVoiceCallProvider ctl={ctl}>
    <Chat name="mia" />
    <Chat name="leo" />
  </MobileVoiceCallProvider>
)

test('one call goes on at a time, until it is closed or somebody else signs in', async () => {
  const screen = await render(page(phone().ctl))
  const call = (name: string) => screen.getByRole('button', { name: `call ${name}` }).click()
  await call('mia')
  await screen.getByRole('button', { name: 'minimise' }).click()
  await expect.element(screen.getByRole('region', { name: 'mia minimised' })).toBeVisible()
  await call('leo')
  // Without `exact`, 'mia' would match 'mia minimised' as well.
  await expect.element(screen.getByRole('region', { name: 'mia', exact: true })).toBeVisible()
  // Leo's dial only brought mia's call back and left no voice of its own.
  expect(localStorage.getItem('pemberlo.voiceCall.voice')).toBe('voice of mia')
  await screen.getByRole('button', { name: 'see leo' }).click()
  await expect.element(screen.getByRole('region', { name: 'mia minimised' })).toBeVisible()

  await screen.getByRole('button', { name: 'close' }).click()
  await call('leo')
  await expect.element(screen.getByRole('region', { name: 'leo' })).toBeVisible()
  await screen.getByRole('button', { name: 'end' }).click()
  await screen.getByRole('button', { name: 'see leo' }).click()
  await expect.element(screen.getByRole('region')).not.toBeInTheDocument()

  await call('mia')
  await expect.element(screen.getByRole('region', { name: 'mia' })).toBeVisible()
  // The same tree with another controller is updated, not mounted afresh, so the provider has to
  // drop the call itself.
  await screen.rerender(page(phone().ctl))
  await expect.element(screen.getByRole('region')).not.toBeInTheDocument()
})

test('what the call’s own task asks gets room, but not at the ear, where a cheek would answer', async () => {
  const screen = await render(page(phone().ctl))
  const press = (name: string) => screen.getByRole('button', { name }).click()
  const shows = (name: string) =>
    expect.element(screen.getByRole('region', { name, exact: true })).toBeVisible()
  await press('call mia')
  await press('to the ear')
  await press('mia’s task asks')
  await shows('mia asked')
  await shows('mia')
  await press('aloud')
  await press('mia’s task asks')
  await shows('mia minimised asked')
  // The end of the question does not bring the call back to full size.
  await shows('mia minimised')
})

test('whoever doesn’t agree to the use of AI calls nobody', async () => {
  consent.accepted = false
  consent.ask.mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  const screen = await render(page(phone().ctl))
  const call = screen.getByRole('button', { name: 'call mia' })
  await call.click()
  // Without this wait the next check could pass before the click had any effect.
  await vi.waitFor(() => expect(consent.ask).toHaveBeenCalledOnce())
  await expect.element(screen.getByRole('region')).not.toBeInTheDocument()
  await call.click()
  await expect.element(screen.getByRole('region', { name: 'mia' })).toBeVisible()
})

test('the records of earlier calls go on their way at once and each time that a line is back', async () => {
  // The renders of earlier tests have already called it, so the count starts again from nothing.
  resumeAll.mockClear()
  const { ctl, restoreLink } = phone()
  await render(page(ctl))
  await vi.waitFor(() => expect(resumeAll).toHaveBeenCalledExactlyOnceWith(ctl))
  restoreLink()
  await vi.waitFor(() => expect(resumeAll).toHaveBeenCalledTimes(2))
  // Browsers send this event to the other windows, not to the one that wrote, so the test sends it
  // by hand.
  dispatchEvent(new StorageEvent('storage', { storageArea: localStorage, key: 'of another window' }))
  expect(othersWrote).toHaveBeenCalledExactlyOnceWith('of another window')
})
