/*
 * Checks InboxQuestion in a browser: how its text is laid out, when an answer leaves the field,
 * and how a kept draft shapes what is sent. Each test renders the component alone with its own
 * onAnswer, whose result tells whether the answer was accepted. Drafts live in the shared
 * answerDrafts under the question's id, so every test takes an id of its own to stay clear of the
 * others.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { answerDrafts } from '../answer/answerDrafts.ts'
import { InboxQuestion } from './InboxQuestion.tsx'

agreeToAi()

// The tests find fields and buttons by their Chinese names, so the locale has to be set before
// anything renders.
setLocale('zh')

test('a question and its options keep their lines', async () => {
  const question = '订哪家？\n1. 民宿\n2. 营地'
  const request = { question, options: [{ value: 'a', label: '民宿\n含早餐' }] }
  await render(<InboxQuestion id="q0" revision={1} request={request} onAnswer={async () => true} />)
  const [title, option] = [page.getByRole('heading'), page.getByRole('button', { name: /民宿/ })]
  // biome-ignore lint/performance/useDomNodeTextContent: only what is shown tells
  const shown = [title, option].map((one) => (one.element() as HTMLElement).innerText)
  // innerText follows the layout: if the styles collapsed line breaks, they would come back as
  // spaces and this would fail, while textContent would pass either way.
  expect(shown).toEqual([question, '民宿\n含早餐'])
})

test('an answer that isn’t accepted stays in its field', async () => {
  // Only the first call is refused; each later one resolves to true.
  const onAnswer = vi.fn(async () => true).mockResolvedValueOnce(false)
  const request = { question: '几点出发？', options: [], allowFreeText: true }
  await render(<InboxQuestion id="q1" revision={1} request={request} onAnswer={onAnswer} />)
  const field = page.getByRole('textbox', { name: '补充回答' })
  const send = page.getByRole('button', { name: '提交回答' })
  await field.fill('七点半')
  // Clicks again until one click reaches onAnswer. Two calls would fail the check for good, so
  // this also shows that one answer isn't sent twice.
  await vi.waitFor(async () => {
    await send.click()
    expect(onAnswer).toHaveBeenCalledExactlyOnceWith({ selected: [], freeText: '七点半' })
  })
  // The refusal must leave the words in place, since the next click sends them without typing
  // anew.
  await expect.element(field).toHaveValue('七点半')
  await send.click()
  await expect.element(field).toHaveValue('')
  expect(onAnswer).toHaveBeenCalledTimes(2)
})

test('words of one’s own take the place of a choice that never arrived', async () => {
  const onAnswer = vi.fn(async () => true)
  const options = [{ value: 'train', label: '坐火车' }]
  // Kept before rendering, so the question opens with the train already chosen; the typed words
  // must then empty selected, not join it.
  answerDrafts.keep('q2', { selected: ['train'], typed: '' })
  const request = { question: '怎么去？', options, allowFreeText: true }
  await render(<InboxQuestion id="q2" revision={1} request={request} onAnswer={onAnswer} />)
  await page.getByRole('textbox', { name: '补充回答' }).fill('开车')
  await vi.waitFor(async () => {
    await page.getByRole('button', { name: '提交回答' }).click()
    expect(onAnswer).toHaveBeenCalledExactlyOnceWith({ selected: [], freeText: '开车' })
  })
})

test('only the conversation sends the pictures of an answer, and only what is still offered is chosen', async () => {
  const onAnswer = vi.fn(async () => true)
  const options = [{ value: 'train', label: '坐火车' }]
  const request = { question: '怎么去？', options, multiSelect: true }
  const images = [{ type: 'image', mediaType: 'image/png', dataBase64: 'AA' }] as const
  // 'plane' is no longer among the options and must be missing from the answer, which leaves only
  // 'train'.
  const draft = { selected: ['train', 'plane'], typed: '' }
  answerDrafts.keep('q3', { ...draft, images })
  await render(<InboxQuestion id="q3" revision={1} request={request} onAnswer={onAnswer} />)
  const send = page.getByRole('button', { name: '提交回答' })
  await expect.element(send).toBeDisabled()
  await expect.element(page.getByText('只能在原会话里发送')).toBeVisible()
  // Replaces the draft under the mounted question: without the pictures the button has to work
  // again, with no new render call.
  answerDrafts.keep('q3', draft)
  await vi.waitFor(async () => {
    await send.click()
    expect(onAnswer).toHaveBeenCalledExactlyOnceWith({ selected: ['train'] })
  })
})

test('whoever answers here after the phone has ended the app hears that a picture is missing', async () => {
  const request = { question: '哪张发票？', options: [], allowFreeText: true }
  const note = page.getByText('图片没有保存下来')
  answerDrafts.keep('q4', { selected: [], typed: '见图' })
  await render(<InboxQuestion id="q4" revision={1} request={request} onAnswer={async () => true} />)
  expect(note.query()).toBeNull()
  // A count without the pictures themselves is what remains when they weren't saved, and this
  // alone brings up the note.
  answerDrafts.keep('q4', { selected: [], typed: '见图', imageCount: 1 })
  await expect.element(note).toBeVisible()
  await vi.waitFor(async () => {
    await page.getByRole('button', { name: '提交回答' }).click()
    // An accepted answer removes the draft, and the note has to go along with it.
    expect(answerDrafts.get('q4')).toBeUndefined()
  })
  expect(note.query()).toBeNull()
})
