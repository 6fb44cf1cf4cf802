import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ComposerCard } from '#composer/ComposerCard.tsx'
import { PlusTray } from '#composer/tray/PlusTray.tsx'
import { setLocale } from '#i18n/locale.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { announce } from '#ui/announce.ts'
import { keptFree } from '#ui/keptFree.ts'
import { answerDrafts } from './answerDrafts.ts'
import type { PermissionRequest, QuestionRequest } from './asks.ts'
import { OutboundCallConfirm } from './OutboundCallConfirm.tsx'
import { PermissionSheet } from './PermissionSheet.tsx'
import { QuestionSheet } from './QuestionSheet.tsx'

agreeToAi()

const photo = { dataBase64: 'AA==', mediaType: 'image/jpeg' }
const reading = vi.hoisted(() => ({ isDone: (_photo?: object) => {}, auth: undefined as unknown }))

vi.mock('#composer/attachments/takeFiles.ts', () => ({
  takePhotoFile: async () => [new File([''], 'a.jpg')],
}))
vi.mock('#media/capture/encodeImage.ts', () => ({
  encodeImage: (_: Blob, { auth }: { auth?: unknown } = {}) => {
    reading.auth = auth
    return new Promise((resolve) => (reading.isDone = resolve))
  },
}))

vi.mock('#ui/announce.ts', { spy: true })

setLocale('zh')

const button = (name: string) => page.getByRole('button', { name, exact: true })

async function request(request: PermissionRequest) {
  const decide = vi.fn()
  const decisions = () => decide.mock.calls.map(([{ behavior, scope }]) => `${behavior} ${scope}`)
  const form = (id: string) => (
    <div style={{ display: 'flex', flexDirection: 'column', height: 420 }}>
      <PermissionSheet id={id} request={request} onDecide={decide} />
    </div>
  )
  const { rerender } = await render(form('p1'))
  return { decisions, region: page.getByRole('region'), follow: () => rerender(form('p2')) }
}

test('a request takes one of four decisions', async () => {
  const { decisions } = await request({ toolName: 'bash', command: 'ls' })
  for (const name of ['拒绝', '允许一次', '本次会话允许', '总是允许']) await button(name).click()
  expect(decisions()).toEqual(['deny once', 'allow once', 'allow session', 'allow always'])
})

test('what is risky is always allowed only after a second question', async () => {
  const { decisions } = await request({ command: 'rm -rf ~', risk: 'high' })
  const dialog = page.getByRole('alertdialog')
  await button('总是允许').click()
  await dialog.getByRole('button', { name: '取消' }).click()
  expect(decisions()).toEqual([])
  await button('总是允许').click()
  await dialog.getByRole('button', { name: '总是允许' }).click()
  await expect.poll(decisions).toEqual(['allow always'])
})

test('the second question closes with its request, and allows nothing of the next one', async () => {
  const { decisions, follow } = await request({ command: 'rm -rf ~', risk: 'high' })
  await button('总是允许').click()
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  await follow()
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  expect(decisions()).toEqual([])
})

test('a command can’t hide its end', async () => {
  const { region } = await request({ command: `git status${'\n'.repeat(40)}\u202erm -rf ~` })
  await expect.element(region).toHaveTextContent('git status39 个空行U+202Erm -rf ~')
  await expect.element(region.getByText(/rm -rf/)).toBeInViewport()
  await expect.element(button('允许一次')).toBeEnabled()
})

test('one can agree only after having seen all of it, and refuse at once', async () => {
  const paths = Array.from({ length: 60 }, (_, at) => `/home/lin/${at}.txt`)
  const { decisions, region } = await request({ toolName: 'delete', paths })
  await button('拒绝').click()
  await expect.element(button('允许一次')).toBeDisabled()
  await expect.element(region.getByText('/home/lin/59.txt')).not.toBeInViewport()
  const more = button('看到最后才能允许')
  while (more.query()) {
    await more.click()
    await new Promise((resolve) => setTimeout(resolve, 400))
  }
  await expect.element(region.getByText('/home/lin/59.txt')).toBeInViewport()
  await button('允许一次').click()
  expect(decisions()).toEqual(['deny once', 'allow once'])
})

const options = [
  { value: 'a', label: '甲' },
  { value: '2', label: '乙' },
]

const auth = { base: 'https://relay.example.org', token: 't' }

let questions = 0
const questionForm = (
  asked: Partial<QuestionRequest>,
  answer = vi.fn(async () => true),
  id = `q${++questions}`,
) => (
  <QuestionSheet
    account="acct-1"
    questionId={id}
    request={{ options, ...asked }}
    auth={() => auth}
    onAnswer={answer}
    onFold={() => {}}
  />
)

test('a single choice answers at the first tap', async () => {
  const answer = vi.fn(async () => true)
  await render(questionForm({}, answer))
  await button('乙').click()
  expect(answer).toHaveBeenCalledExactlyOnceWith({ selected: ['2'] })
})

test('several choices and words of one’s own go together', async () => {
  const answer = vi.fn(async () => true)
  await render(questionForm({ multiSelect: true, allowFreeText: true }, answer))
  await expect.element(button('发送')).toBeDisabled()
  for (const name of ['甲', '乙', '甲']) await button(name).click()
  await page.getByRole('textbox', { name: '补充说明(选填)' }).fill(' 快一点 ')
  await button('发送').click()
  expect(answer).toHaveBeenCalledExactlyOnceWith({ selected: ['2'], freeText: '快一点' })
})

test('the question stays in sight while one writes below its choices', async () => {
  await render(
    <div style={{ display: 'flex', flexDirection: 'column', height: 300 }}>
      {questionForm({ allowFreeText: true })}
    </div>,
  )
  const field = page.getByRole('textbox')
  await field.fill('都不要')
  field.element().scrollIntoView({ block: 'end' })
  await expect.element(field).toBeInViewport()
  await expect.element(page.getByRole('heading')).toBeInViewport({ ratio: 1 })
})

test('nothing that floats over the page covers the answer’s field and buttons', async () => {
  await render(questionForm({ allowFreeText: true }))
  const { elements } = keptFree.snapshot()
  for (const control of [page.getByRole('textbox'), button('跳过'), button('发送')])
    expect(elements.some((element) => element.contains(control.element()))).toBe(true)
})

test('a request isn’t seen through the composer’s tray, however low the window is', async () => {
  const composer = (open: boolean) => (
    <div style={{ display: 'flex', flexDirection: 'column', height: 200 }}>
      <PermissionSheet id="p1" request={{ command: 'ls' }} onDecide={() => {}} />
      <ComposerCard
        joined
        tray={
          <PlusTray
            open={open}
            onClose={() => {}}
            label="更多"
            items={[]}
            above={<hr style={{ height: 150 }} />}
          />
        }
      >
        {null}
      </ComposerCard>
    </div>
  )
  const { rerender } = await render(composer(false))
  const refuse = button('拒绝').element()
  const isSeen = () => {
    const { x, y, width, height } = refuse.getBoundingClientRect()
    return document.elementsFromPoint(x + width / 2, y + height / 2).includes(refuse)
  }
  expect(isSeen()).toBe(true)
  await rerender(composer(true))
  expect(isSeen()).toBe(false)
  await rerender(composer(false))
  await expect.poll(isSeen).toBe(true)
})

test('a half-written answer is there again when its question is', async () => {
  const several = questionForm({ multiSelect: true, allowFreeText: true })
  const screen = await render(several)
  await button('甲').click()
  await page.getByRole('textbox').fill('快一点')
  await screen.rerender(questionForm({ multiSelect: true, allowFreeText: true }))
  await expect.element(page.getByRole('textbox')).toHaveValue('')
  await screen.rerender(several)
  await expect.element(button('甲')).toHaveAttribute('aria-pressed', 'true')
  await expect.element(page.getByRole('textbox')).toHaveValue('快一点')
  expect(localStorage.getItem('tovra.answerDrafts')).toContain('快一点')

  answerDrafts.forget()
  expect(localStorage.getItem('tovra.answerDrafts')).toBeNull()
})

test('an answer stays on the phone until its computer has heard it', async () => {
  let hear = (_isHeard: boolean) => {}
  const answer = vi.fn(() => new Promise<boolean>((resolve) => (hear = resolve)))
  const form = questionForm({ allowFreeText: true }, answer)
  const screen = await render(form)
  await page.getByRole('textbox').fill('三页纸')
  await button('发送').click()
  const kept = () => localStorage.getItem('tovra.answerDrafts')
  await screen.rerender(<p />)
  hear(false)
  await screen.rerender(form)
  await expect.element(page.getByRole('textbox')).toHaveValue('三页纸')
  await button('发送').click()
  expect(kept()).toContain('三页纸')
  hear(true)
  await expect.poll(kept).toBeNull()
})

test('a planned call that is agreed to after its time doesn’t ring at once without saying so', async () => {
  const scheduledAt = Date.parse('2026-05-04T15:00+08:00')
  vi.useFakeTimers({ toFake: ['Date'], now: scheduledAt - 60_000 })
  const answer = vi.fn(async () => true)
  const calls = [{ calleeName: '王医生', number: '13800138000', opening: '您好', task: '改约' }]
  await render(<OutboundCallConfirm questionId="c1" confirm={{ calls, scheduledAt }} onAnswer={answer} />)
  const planned = button('确认，到点拨打')
  await expect.element(planned).toBeEnabled()
  await expect.element(planned).not.toHaveAttribute('aria-disabled')
  // The phone wakes up, and nothing was drawn yet.
  vi.setSystemTime(scheduledAt + 12 * 3_600_000)
  const pressed = planned.element() as HTMLElement
  pressed.click()
  await expect.element(page.getByText('原定 5月4日（周一）15:00（北京时间）拨打，时间已过')).toBeVisible()
  await expect.element(page.getByText('点「拨打」后马上拨出')).toBeVisible()
  expect(answer).not.toHaveBeenCalled()
  // A finger that is on its way to the one presses nothing here.
  expect(button('拨打').element()).not.toBe(pressed)
  await button('拨打').click()
  expect(answer).toHaveBeenCalledExactlyOnceWith({ selected: ['call'] })
  vi.useRealTimers()
})

test('the relay may convert a photo that this phone can’t read', async () => {
  await render(questionForm({}))
  await button('添加图片').click()
  await button('拍照').click()
  await expect.poll(() => reading.auth).toBe(auth)
})

test('an answer waits for the photo just taken', async () => {
  const answer = vi.fn(async () => true)
  await render(questionForm({ allowFreeText: true }, answer))
  await page.getByRole('textbox').fill('看图')
  for (const isReadable of [false, true]) {
    await button('添加图片').click()
    await button('拍照').click()
    await expect.element(page.getByText('正在处理 1 张图片…')).toBeVisible()
    await button('发送').click()
    expect(answer).not.toHaveBeenCalled()
    reading.isDone(isReadable ? photo : undefined)
    if (isReadable) continue
    await expect.element(page.getByText(/^图片无法解码/)).toBeVisible()
    expect(announce).toHaveBeenLastCalledWith(expect.stringMatching(/^图片无法解码/))
  }
  const images = [{ type: 'image', ...photo }]
  await expect.poll(() => answer.mock.calls).toEqual([[{ selected: [], freeText: '看图', images }]])
  await expect.poll(() => answerDrafts.snapshot().drafts.size).toBe(0)
})

test('whoever answers after the phone has ended the app hears that a picture is missing', async () => {
  const answer = vi.fn(async () => true)
  const form = questionForm({ allowFreeText: true }, answer)
  const screen = await render(form)
  const takePhoto = async () => {
    await button('添加图片').click()
    await button('拍照').click()
    await expect.element(page.getByText('正在处理 1 张图片…')).toBeVisible()
    reading.isDone(photo)
    await expect.element(page.getByText('正在处理 1 张图片…')).not.toBeInTheDocument()
  }
  const note = page.getByText('图片没有保存下来')
  await takePhoto()
  expect(note.query()).toBeNull()

  const kept = localStorage.getItem('tovra.answerDrafts')!
  answerDrafts.forget()
  localStorage.setItem('tovra.answerDrafts', kept)
  await screen.rerender(<p />)
  await screen.rerender(form)
  await expect.element(note).toBeVisible()
  await takePhoto()
  await expect.element(note).toBeVisible()
  await button('发送').click()
  expect(answer).toHaveBeenCalledExactlyOnceWith({ selected: [], images: [{ type: 'image', ...photo }] })
  await expect.element(note).not.toBeInTheDocument()
})
