/*
 * Tests keeping a reply as a picture, with the step that makes and stores the picture replaced by
 * a mock. What that mock receives shows how model names and images were resolved; making it reject
 * shows which message the user gets, and whether it appears in the conversation or as a toast.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { HostMediaReader } from '#agent/render/contexts.ts'
import { type Answer, QaCard } from '#agent/render/picture/QaCard.tsx'
import { TooLongAnswer } from '#agent/render/picture/TooLongAnswer.ts'
import { photoSaveError } from '#files/phone/photoSaveError.ts'
import { systemClock } from '#platform/clock.ts'
import type { HostedModel } from '#shared/models/hostedModels.ts'
import { showToast } from '#ui/layers/toast.ts'
import { ConversationNotices } from '../ConversationNotices.ts'
import { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { keepReplyPicture } from './keepReplyPicture.ts'

/**
 * vi.mock is moved above the imports, so its factory can run before ordinary constants exist;
 * vi.hoisted creates the mock early enough for it.
 */
const keepAnswer = vi.hoisted(() => vi.fn(async (_: Omit<Answer, 'time'>) => {}))
vi.mock('#agent/render/picture/keepAnswer.ts', () => ({ keepAnswer }))
// With spy, the real toast code still runs while its calls are recorded.
vi.mock('#ui/layers/toast.ts', { spy: true })

test('the picture of an answer names its model as people know it', async () => {
  const chat = { notices: new ConversationNotices(systemClock), transcript: new TranscriptStore('s1') }
  const models = [{ id: 'sol-5', label: 'Sol 5', aliases: ['sol'] }] as unknown as HostedModel[]
  const reply = { id: 'a1', role: 'assistant' as const, content: [{ type: 'text' as const, text: '好' }] }
  await keepReplyPicture(chat, models, { ...reply, model: 'sol' }, undefined)
  // The model 'sol' is just an alias, so the card reads 'Sol 5' only if the label was looked up.
  // The time is not part of what the mock receives, hence the fixed one here.
  await render(<QaCard {...keepAnswer.mock.lastCall![0]} time="2026-06-08 14:06" logo="data:," />)
  await expect.element(page.getByText('Sol 5 · 2026-06-08 14:06')).toBeVisible()
})

test('a picture that the phone may not keep among its photos is told of once', async () => {
  const chat = { notices: new ConversationNotices(systemClock), transcript: new TranscriptStore('s1') }
  const reply = { id: 'a1', role: 'assistant' as const, content: [{ type: 'text' as const, text: '好' }] }
  // Rejects once, so each call meets its own error and the mock then succeeds again.
  const keep = async (error: Error) => {
    keepAnswer.mockRejectedValueOnce(error)
    await keepReplyPicture(chat, [], reply, undefined)
    return chat.notices.snapshot().screen
  }
  // The refused permission must come first: all three cases share one chat, and a notice left by
  // another case could still be on its screen when undefined is expected.
  expect(await keep(photoSaveError({ code: 'PHOTOS_DENIED' }, 'a.png', true))).toBeUndefined()
  expect(await keep(new Error('full'))).toBe('存图失败,请稍后再试')
  expect(await keep(new TooLongAnswer())).toBe('回复太长，存不成图片')
})

test('whoever has left the conversation hears that no picture was kept', async () => {
  // The callback answering false stands for a conversation that is no longer being looked at,
  // which sends the message to the toast.
  const notices = new ConversationNotices(systemClock, () => false)
  const reply = { id: 'a1', role: 'assistant' as const, content: [{ type: 'text' as const, text: '好' }] }
  keepAnswer.mockRejectedValueOnce(new Error('full'))
  await keepReplyPicture({ notices, transcript: new TranscriptStore('s1') }, [], reply, undefined)
  expect(showToast).toHaveBeenCalledExactlyOnceWith('存图失败,请稍后再试', expect.anything())
})

test('a chart comes in full, and small only where the phone has no more of it', async () => {
  const chat = { notices: new ConversationNotices(systemClock), transcript: new TranscriptStore('s1') }
  const content = [{ type: 'text' as const, text: 'MEDIA:/tmp/there.png\n\nMEDIA:/tmp/away.png' }]
  // The full read fails for away.png alone, while a preview works for both paths. So there.png
  // gives 'full' and away.png falls back to 'small', in the order in which the text names them.
  const read: HostMediaReader = async (path, { preview = false } = {}) => {
    if (!preview && path === '/tmp/away.png') throw new Error('offline')
    return { mediaType: 'image/png', dataBase64: preview ? 'small' : 'full' }
  }
  await keepReplyPicture(chat, [], { id: 'a1', role: 'assistant', content }, read)
  // The mock is shared by the tests of this file, so the last call is the one made just above.
  expect(keepAnswer.mock.lastCall![0].images.map(({ dataBase64 }) => dataBase64)).toEqual(['full', 'small'])
})
