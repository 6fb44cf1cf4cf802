/*
 * Drives the hook together with the real voice sheet, from the button that asks for a video call
 * to the dial that reaches the phone. A small component shows the two offers as text and opens the
 * sheet whenever a choice is under way. The phone is a set of mocks supplied through context,
 * while controller and conversation are created once and shared by the tests.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { VoiceCallContext } from '#calls/ui/voiceCall.ts'
import { setLocale } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Opened } from '#ui/layers/Over.tsx'
import { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { TestComputer } from '../testComputer.ts'
import { CallVoiceSheet } from './CallVoiceSheet.tsx'
import { useAssistantCalls } from './useAssistantCalls.ts'

setLocale('zh')

const { ctl, answers } = new TestComputer()
answers['system.info'] = () => ({ assistantCalls: 1 })
// The hook reads these from the controller. Both voice lists are empty, so video is on offer
// solely because voiceCallVideo is true; voiceCallVideoKnown keeps the offer from staying at
// asking.
Object.assign(ctl, {
  seedVideoVoices: [],
  vessoExtraVoices: [],
  voiceCallVideo: true,
  voiceCallVideoKnown: true,
})
const phoneController = ctl as unknown as MultiNodeController
const chat = new ConversationCoordinator(ctl, { id: 'workspace-main', world: 'workspace', host: 'pc' })

/**
 * Its text is the pair of offers, voice first, so 'yes yes' means that both calls can be made.
 */
function Composer({ isOff = false }: { isOff?: boolean }) {
  const calls = useAssistantCalls(phoneController, chat, isOff)
  return (
    <>
      <p>{`${calls.voice} ${calls.video}`}</p>
      <button type="button" onClick={() => calls.ask(true)}>
        视频通话
      </button>
      <Opened over={calls.choosing}>
        {({ video }, close) => (
          <CallVoiceSheet
            {...calls.voices}
            video={video}
            onDial={(voice) => void calls.dial(voice, video)}
            onClose={close}
          />
        )}
      </Opened>
    </>
  )
}

const button = (name: string) => page.getByRole('button', { name })
const sheet = page.getByRole('dialog', { name: '选择音色' })

async function open(active: boolean) {
  const phone = { active, start: vi.fn(), restore: vi.fn(), minimize: vi.fn(), asks: vi.fn() }
  // Renders the same tree with another isOff, so that rerendering keeps the hook's state and an
  // open choice with it.
  const at = (isOff: boolean) => (
    <VoiceCallContext value={phone}>
      <Composer isOff={isOff} />
    </VoiceCallContext>
  )
  const { rerender } = await render(at(false))
  // The computer must have answered before the click. A choice remembers the callee it was opened
  // for, and one opened too early would be closed again when the callee becomes known.
  await expect.element(page.getByText('yes yes')).toBeVisible()
  await button('视频通话').click()
  return { phone, turnOff: () => rerender(at(true)) }
}

test('a call begins with the voice that was chosen', async () => {
  const { phone } = await open(false)
  await button('拨打视频').click()
  // Polled because the dial is put together asynchronously before the phone is started.
  await expect.poll(() => phone.start.mock.calls.length).toBe(1)
  const dial = { host: 'pc', sessionId: 'workspace-main', role: 'assistant', video: true, name: '你的助理' }
  expect(phone.start).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(dial))
  await expect.element(sheet).not.toBeInTheDocument()
})

test('whoever has a call already is brought back to it', async () => {
  const { phone } = await open(true)
  // The click in open() went to the running call, so no choice was ever opened.
  expect(phone.restore).toHaveBeenCalledOnce()
  await expect.element(sheet).not.toBeInTheDocument()
})

test('the choice ends with the conversation that it is about', async () => {
  const { turnOff } = await open(false)
  await expect.element(sheet).toBeVisible()
  // Turning calls off makes the open choice impossible, and an effect of the hook then clears it.
  await turnOff()
  await expect.element(sheet).not.toBeInTheDocument()
})
