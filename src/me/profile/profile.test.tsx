/*
 * Runs the profile's editors in a browser against a test relay, and checks what is sent to it,
 * what the fields show and when the page is left. `signedIn` builds a controller whose replies a
 * test can swap while it runs, so that answers come late, get lost or fail. The store and the
 * drafts outlive a rendered editor, so unmounting it and rendering again with the same `ctl`
 * stands for a later visit.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { myProfileFor } from './MyProfile.ts'
import { ProfileEditor } from './ProfileEditor.tsx'
import { ProfileFieldEditor } from './ProfileFieldEditor.tsx'
import { forgetProfileDrafts } from './profileDrafts.ts'

const save = 'POST /app/im/me'
const profile = { nickname: '小叶', gender: 'female', region: '', bio: '' }

// Drafts are held by a module-level object as well, so they are dropped by account too; 'ye' has
// to match the name that `signedIn` uses.
beforeEach(() => {
  setLocale('zh')
  localStorage.clear()
  forgetProfileDrafts({ username: 'ye' })
})

/**
 * By default a save is answered with the profile and the sent field merged into it. A test may
 * pass a status such as 503 instead, or a function that decides when it is called.
 */
function signedIn(
  saved: Parameters<typeof testRelay>[1][string] = (body: unknown) => ({ ...profile, ...(body as object) }),
) {
  const relay = testRelay('ye', { 'GET /app/im/me': profile, [save]: saved })
  return {
    ...relay,
    ctl: Object.assign(relay.ctl, { changes: new Changes() }) as unknown as MultiNodeController,
  }
}

const field = page.getByRole('textbox', { name: '昵称' })

test('whoever leaves with another name has changed it, and with the same one asks for nothing', async () => {
  const { ctl, count } = signedIn()
  const left = vi.fn()
  await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={left} />)
  await expect.element(field).toHaveValue('小叶')
  // Both texts are trimmed before they are compared, so this one equals '小叶' and nothing is sent.
  await field.fill(' 小叶 ')
  dispatchBack()
  expect([left.mock.calls.length, count(save)]).toEqual([1, 0])
  await field.fill('zhiqiu')
  // The Enter that confirms a word in an input method must not save the half-written name.
  const composed = { key: 'Enter', isComposing: true, bubbles: true }
  field.element().dispatchEvent(new KeyboardEvent('keydown', composed))
  expect(count(save)).toBe(0)
  await field.fill('知秋')
  dispatchBack()
  await vi.waitFor(() => expect(left).toHaveBeenCalledTimes(2))
  expect(count(save)).toBe(1)
  await expect.element(field).toHaveValue('知秋')
})

test('a name that can not be saved now lets the user go, and is there again next time', async () => {
  const { ctl, replies } = signedIn(503)
  const left = vi.fn()
  const first = await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={left} />)
  await field.fill('知秋')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('HTTP 503')
  // With an error on show, leaving doesn't try to save again: it goes back at once and the draft
  // stays.
  dispatchBack()
  expect(left).toHaveBeenCalledOnce()
  await first.unmount()

  replies[save] = { ...profile, nickname: '知秋' }
  // The draft was typed over '小叶', which is still the saved name, so it is offered again.
  await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={left} />)
  await expect.element(field).toHaveValue('知秋')
  await page.getByRole('button', { name: '完成' }).click()
  await vi.waitFor(() => expect(left).toHaveBeenCalledTimes(2))
})

test('a name that was saved though the answer got lost isn’t said to have failed', async () => {
  // The change takes effect although its answer is an error: the store takes a 502 as uncertain,
  // loads the profile again and finds the wanted name there.
  const { ctl, replies } = signedIn(() => {
    replies['GET /app/im/me'] = { ...profile, nickname: '知秋' }
    return 502
  })
  const left = vi.fn()
  await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={left} />)
  await field.fill('知秋')
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(left).toHaveBeenCalledOnce())
  // `toEqual` passes over undefined keys, so a cleared `saving` or `failed` doesn't count as a
  // difference.
  expect(myProfileFor(ctl).snapshot()).toEqual({ profile: { ...profile, nickname: '知秋' } })
})

test.each([
  ['saved', undefined],
  ['not saved', 503],
])(
  'a name typed earlier and %s never replaces one that another device has given since',
  async (_, refusal) => {
    // `undefined` lets the default answer of `signedIn` apply, so in the first case the save
    // succeeds.
    const { ctl, count, replies, tellIm } = signedIn(refusal)
    const left = vi.fn()
    const first = await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={left} />)
    await field.fill('知秋')
    await userEvent.keyboard('{Enter}')
    if (refusal) {
      await expect.element(page.getByRole('alert')).toBeVisible()
      dispatchBack()
    }
    await vi.waitFor(() => expect(left).toHaveBeenCalledOnce())
    // Reading the count starts it afresh: a save was sent above, yet 0 is expected at the end.
    count(save)
    // The event renames the user in the store that is in use, and the swapped reply keeps a later
    // load from bringing '小叶' back.
    replies['GET /app/im/me'] = { ...profile, nickname: '一叶' }
    tellIm({ t: 'im', event: 'nickname', username: 'ye', nickname: '一叶' } as never)
    await first.unmount()

    await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={left} />)
    // In the refused case a draft '知秋' over '小叶' is still kept, but the saved name is now '一叶', so
    // the draft is passed over.
    await expect.element(field).toHaveValue('一叶')
    dispatchBack()
    expect([left.mock.calls.length, count(save)]).toEqual([2, 0])
  },
)

test('a field that is left while another one is being saved is saved after it', async () => {
  const { ctl, replies } = signedIn()
  const { reply, give } = heldReply<object>()
  replies[save] = () => reply
  const first = await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={() => {}} />)
  await field.fill('知秋')
  dispatchBack()
  await first.unmount()

  const left = vi.fn()
  await render(<ProfileFieldEditor ctl={ctl} field="region" onBack={left} />)
  await page.getByRole('textbox').fill('杭州')
  dispatchBack()
  // Swapped in while the first save is held, so this spy sees just the second, which the store
  // sends only after the first has been answered.
  const bodies = vi.fn((body: unknown) => ({ ...profile, ...(body as object) }))
  replies[save] = bodies
  give({ ...profile, nickname: '知秋' })
  await vi.waitFor(() => expect(left).toHaveBeenCalledOnce())
  expect(bodies).toHaveBeenCalledExactlyOnceWith({ region: '杭州' })
})

test('what is typed while an earlier text is being saved is saved after it, though the user has left', async () => {
  const { ctl, replies } = signedIn()
  const { reply, give } = heldReply<object>()
  replies[save] = () => reply
  const left = vi.fn()
  const first = await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={left} />)
  await field.fill('知')
  await userEvent.keyboard('{Enter}')
  await field.fill('知秋')
  // '知' is still on its way, so leaving only notes '知秋' and goes back. The running save outlives
  // the editor: once '知' is answered, it finds a newer draft equal to the noted text and saves
  // that in turn.
  dispatchBack()
  expect(left).toHaveBeenCalledOnce()
  await first.unmount()
  const bodies = vi.fn((body: unknown) => ({ ...profile, ...(body as object) }))
  replies[save] = bodies
  give({ ...profile, nickname: '知' })
  await vi.waitFor(() => expect(bodies).toHaveBeenCalledExactlyOnceWith({ nickname: '知秋' }))
})

test('an emoji counts as one character', async () => {
  const { ctl } = signedIn()
  await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={() => {}} />)
  // These are 33 code points but 66 UTF-16 units; a limit of 32 counted by `length` would keep
  // only 16 of them.
  await field.fill('🌿'.repeat(33))
  await expect.element(field).toHaveValue('🌿'.repeat(32))
  await expect.element(page.getByText('32/32')).toBeVisible()
})

test('a gender is saved on the tap and may be taken back', async () => {
  const { ctl } = signedIn()
  await render(<ProfileEditor ctl={ctl} onOpen={() => {}} onBack={() => {}} />)
  await page.getByRole('button', { name: /性别 女/ }).click()
  // This option's id is the empty text, so the save sends an empty gender and the row falls back
  // to '未设置'.
  await page.getByRole('button', { name: '不显示' }).click()
  await expect.element(page.getByRole('button', { name: /性别 未设置/ })).toBeVisible()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('what was read before a change was saved doesn’t bring the old name back', async () => {
  const { ctl, replies } = signedIn()
  const { reply, give } = heldReply<object>()
  replies['GET /app/im/me'] = () => reply
  const left = vi.fn()
  await render(<ProfileFieldEditor ctl={ctl} field="nickname" onBack={left} />)
  await field.fill('知秋')
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(left).toHaveBeenCalledOnce())
  // The old profile arrives only now, but the store's count of changes has grown since it was
  // asked for, so it is dropped.
  give(profile)
  // Gives the late reply time to be handled; without these turns the check could pass before the
  // reply had any chance to do harm.
  for (let turns = 0; turns < 20; turns++) await new Promise((resolve) => setTimeout(resolve))
  await expect.element(field).toHaveValue('知秋')
})
