import { type CSSProperties, type ReactNode, useRef, useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { UserMessageBubbles } from '#agent/render/message/own/UserMessageBubbles.tsx'
import { answerDrafts } from '#attention/answer/answerDrafts.ts'
import { PermissionSheet } from '#attention/answer/PermissionSheet.tsx'
import { QuestionSheet } from '#attention/answer/QuestionSheet.tsx'
import { ComposerCard, ComposerRow, ComposerStopButton } from '#composer/ComposerCard.tsx'
import { setEnterSends } from '#composer/sendMode.ts'
import { setComposerVoiceMode, useComposerVoiceMode } from '#composer/talk/voiceMode.ts'
import { testPicture } from '#people/faces/testFaces.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { announce } from '#ui/announce.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { ConversationFrame } from '../ConversationFrame.tsx'
import { RunStore } from '../run/RunStore.ts'
import { ComposerDraft } from '../sending/ComposerDraft.ts'
import { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { Dock, DockCard } from './Dock.tsx'
import { DraftTray } from './DraftTray.tsx'
import { draftTile } from './draftTiles.ts'
import { MessageField } from './MessageField.tsx'
import { OvertakenAnswers } from './OvertakenAnswers.tsx'
import { SlashMenu } from './SlashMenu.tsx'

vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

const noFusion = {}

function conversation() {
  const draft = new ComposerDraft(memoryKeyValue(), 'draft', 'lin')
  const sent: string[] = []
  const send = async () => void sent.push(draft.take().text)
  const chat = {
    binding: { host: 'pc', world: 'workspace', id: 's', isPhone: false, account: 'lin', hostScope: 'pc' },
    draft,
    run: new RunStore(),
    transcript: new TranscriptStore('s'),
    fusion: { subscribe: () => () => {}, snapshot: () => noFusion },
    send,
  } as unknown as ConversationCoordinator
  return { chat, sent }
}

const onFiles = vi.fn()
const onTable = vi.fn()

const ctl = { skillsListPackages: async () => ({ packages: [] }) } as unknown as MultiNodeController

interface ComposerProps {
  chat: ConversationCoordinator
  talk?: boolean
  disabled?: boolean
}

function Composer({ chat, talk, disabled }: ComposerProps) {
  const field = useRef(null)
  const [isTrayOpen, setTray] = useState(false)
  return (
    <MessageField
      ctl={ctl}
      chat={chat}
      field={field}
      disabled={disabled}
      isTrayOpen={isTrayOpen}
      onTray={setTray}
      talk={talk && <button type="button">talk</button>}
      onFiles={onFiles}
      onTable={onTable}
    />
  )
}

test('Enter sends and leaves the focus in the field; Shift makes a line', async () => {
  const { chat, sent } = conversation()
  const screen = await render(<Composer chat={chat} />)
  const field = screen.getByRole('textbox')
  await field.click()
  await userEvent.keyboard('一{Shift>}{Enter}{/Shift}二{Enter}')
  expect(sent).toEqual(['一\n二'])
  await expect.element(field).toHaveValue('')
  await expect.element(field).toHaveFocus()
})

test('while the assistant is on its way back nothing leaves, and what was typed stays', async () => {
  const { chat, sent } = conversation()
  chat.draft.write('好的')
  setEnterSends(false)
  const screen = await render(<Composer chat={chat} disabled />)
  for (const name of ['发送', '命令 / 图片 / 融合'])
    for (const button of screen.getByRole('button', { name }).elements()) expect(button).toBeDisabled()
  const field = screen.getByRole('textbox')
  ;(field.element() as HTMLElement).focus()
  await userEvent.keyboard('a{Enter}')
  await expect.element(field).toHaveTextContent('好的')
  expect(sent).toEqual([])
  await screen.rerender(<Composer chat={chat} />)
  await screen.getByRole('button', { name: '发送' }).click()
  expect(sent).toEqual(['好的'])
  setEnterSends(true)
})

test.each([
  ['has stopped', true, [['已停止']]],
  ['hasn’t heard of it yet', false, []],
])('whoever stops the assistant hears when it %s', async (_, hasStopped, told) => {
  const { chat } = conversation()
  chat.run.begin('run')
  const stop = vi.fn(async () => hasStopped)
  const screen = await render(<Composer chat={Object.assign(chat, { stop })} />)
  await screen.getByRole('button', { name: '停止' }).click()
  await stop.mock.results[0]!.value
  expect(vi.mocked(announce).mock.calls).toEqual(told)
  vi.mocked(announce).mockClear()
})

test('skill packages are offered only where something can be typed', async () => {
  const { chat } = conversation()
  chat.draft.write('@')
  const screen = await render(<Composer chat={chat} />)
  const menu = screen.getByText('技能包', { exact: true })
  await expect.element(menu).toBeVisible()
  await screen.rerender(<Composer chat={chat} talk />)
  await expect.element(menu).not.toBeInTheDocument()
  await screen.rerender(<Composer chat={chat} disabled />)
  await expect.element(menu).not.toBeInTheDocument()
})

test('a quote is named by who said it, in plain words', async () => {
  const { chat } = conversation()
  chat.draft.quote({ role: 'assistant', text: '**好**的' })
  const screen = await render(<Composer chat={chat} />)
  await expect.element(screen.getByText('Pemberlo: 好的')).toBeVisible()
})

test('Enter that an input method takes doesn’t send', async () => {
  const { chat, sent } = conversation()
  const screen = await render(<Composer chat={chat} />)
  const field = screen.getByRole('textbox').element()
  const press = (init: KeyboardEventInit) =>
    field.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...init }),
    )
  chat.draft.write('ni')
  field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  press({})
  field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  press({ keyCode: 229 })
  expect(sent).toEqual([])
  press({})
  expect(sent).toEqual(['ni'])
})

test('a keyboard that doesn’t name Enter sends by its line break, also after talking', async () => {
  const { chat, sent } = conversation()
  const screen = await render(<Composer chat={chat} talk />)
  await screen.rerender(<Composer chat={chat} />)
  const field = screen.getByRole('textbox').element()
  const press = (shiftKey: boolean, isComposing = false) => {
    const options = { bubbles: true, cancelable: true }
    field.dispatchEvent(new KeyboardEvent('keydown', { keyCode: 229, shiftKey, ...options }))
    const broken = new InputEvent('beforeinput', { inputType: 'insertLineBreak', isComposing, ...options })
    return field.dispatchEvent(broken)
  }
  chat.draft.write('你好')
  expect(press(true)).toBe(true)
  expect(press(false, true)).toBe(true)
  expect(sent).toEqual([])
  expect(press(false)).toBe(false)
  expect(sent).toEqual(['你好'])
})

test('where Enter makes lines, a button sends, and the keyboard stays', async () => {
  setEnterSends(false)
  const { chat, sent } = conversation()
  const screen = await render(<Composer chat={chat} />)
  await screen.getByRole('textbox').click()
  await userEvent.keyboard('一{Enter}二')
  await screen.getByRole('button', { name: '发送' }).click()
  expect(sent).toEqual(['一\n二'])
  await expect.element(screen.getByRole('textbox')).toHaveFocus()
  await expect.element(screen.getByRole('button', { name: '发送' })).not.toBeInTheDocument()
  setEnterSends(true)
})

test('pictures go along without a text, and can be taken out', async () => {
  const { chat, sent } = conversation()
  const screen = await render(<Composer chat={chat} />)
  chat.draft.attach({ type: 'image', mediaType: 'image/png', dataBase64: btoa('a') })
  await screen.getByRole('button', { name: '发送' }).click()
  expect([sent, chat.draft.isEmpty]).toEqual([[''], true])
  chat.draft.attach({ type: 'image', mediaType: 'image/png', dataBase64: btoa('b') })
  await screen.getByRole('button', { name: '移除' }).click()
  expect(chat.draft.isEmpty).toBe(true)
})

test('a photo lies in memory once for the composer and its message', async () => {
  const photo = await testPicture('red')
  const image = { type: 'image', mediaType: 'image/png', dataBase64: await blobToBase64(photo) } as const
  const { thumb } = draftTile({ kind: 'image', image })
  expect(await (await fetch(thumb!)).text()).toBe(await photo.text())
  const screen = await render(<UserMessageBubbles id="m" text="" images={[image]} />)
  expect(thumb).toMatch(/^blob:/)
  await expect.element(screen.getByRole('img')).toHaveAttribute('src', thumb)
})

test('a place goes along without a text', async () => {
  const { chat, sent } = conversation()
  const screen = await render(<Composer chat={chat} />)
  chat.draft.point({ coordinateSystem: 'WGS-84', lat: 31.2, lng: 121.4, name: '东门' })
  await screen.getByRole('button', { name: '发送' }).click()
  expect(sent).toEqual([''])
  await expect.element(screen.getByText('东门')).not.toBeInTheDocument()
})

test('pasted pictures and tables aren’t taken for text', async () => {
  const { chat } = conversation()
  const screen = await render(<Composer chat={chat} />)
  const paste = (html: string, ...files: File[]) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', html)
    for (const file of files) clipboardData.items.add(file)
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    return !screen.getByRole('textbox').element().dispatchEvent(event)
  }
  const picture = new File(['a'], 'image.png', { type: 'image/png' })
  const cells = '<tr><td>a<td>b'
  expect([paste('<b>a</b>'), paste('', picture), paste(`<table>${cells}${cells}`, picture)]).toEqual([
    false,
    true,
    true,
  ])
  expect(onFiles).toHaveBeenCalledExactlyOnceWith([picture])
  expect(onTable.mock.calls[0]![0].grid).toHaveLength(2)
})

function TalkingDock({ chat }: { chat: ConversationCoordinator }) {
  const field = useRef<HTMLTextAreaElement>(null)
  const [isTalking] = useComposerVoiceMode('ai')
  return (
    <>
      <DraftTray chat={chat} field={field} open onClose={() => {}} onSketch={() => {}} onPlace={() => {}} />
      {isTalking ? <p>按住说话</p> : <textarea ref={field} />}
    </>
  )
}

test('whoever talks instead of typing types again for a command', async () => {
  const { chat } = conversation()
  Object.assign(chat, { pictures: { expect: () => {} }, binding: { ...chat.binding, world: 'code' } })
  setComposerVoiceMode('ai', true)
  const screen = await render(<TalkingDock chat={chat} />)
  const command = screen.getByRole('menuitem', { name: '命令' })
  chat.draft.write('half a sentence')
  await expect.element(command).toBeDisabled()
  chat.draft.write('')
  await command.click()
  await expect.element(screen.getByRole('textbox')).toHaveFocus()
  expect(chat.draft.snapshot().text).toBe('/')
})

test('a skill’s command is sent as whatever else is in the field', async () => {
  const { chat, sent } = conversation()
  chat.draft.write('/tid')
  const skills = [{ cmd: '/tidy', desc: 'Tidy up', skill: 'Home' }]
  const screen = await render(<SlashMenu chat={chat} menu={{ commands: [], skills, hiddenSkills: 0 }} />)
  await screen.getByRole('button', { name: '/tidy' }).click()
  expect(sent).toEqual(['/tidy'])
  expect(chat.draft.isEmpty).toBe(true)
})

/** A request above the composer, on a phone that lies on its side, with its keyboard up. */
async function askLying(width: number, height: number, keyboard: number, request: ReactNode) {
  const { classList, style } = document.documentElement
  await page.viewport(width, height)
  classList.add('kb-up')
  style.setProperty('--kb', `${keyboard}px`)
  onTestFinished(async () => {
    classList.remove('kb-up')
    style.removeProperty('--kb')
    await page.viewport(390, 844)
  })
  const header = {
    position: 'absolute',
    inset: '0 0 auto',
    height: 92,
    zIndex: 'var(--layer-header)',
  } as const
  await render(
    <div style={{ position: 'fixed', inset: 0, '--pane-header-height': '92px' } as CSSProperties}>
      <ConversationFrame>
        <header style={header} />
        <Dock>
          <DockCard joined>
            {request}
            <ComposerCard joined>
              <ComposerRow>
                <textarea aria-label="composer" style={{ flex: 1, height: 44 }} />
                <ComposerStopButton onPress={() => {}} />
              </ComposerRow>
            </ComposerCard>
          </DockCard>
        </Dock>
      </ConversationFrame>
    </div>,
  )
}

const deciding = ['拒绝', '允许一次', '本次会话允许', '总是允许', '跳过', '发送', '停止']

/** Which decisions a finger can come upon, and whether it finds the whole button or an edge only. */
function withinReach(room: number) {
  const found = [...document.querySelectorAll('button')].flatMap((button) => {
    const { left, width } = button.getBoundingClientRect()
    const hits = Array.from({ length: room }, (_, y) => document.elementFromPoint(left + width / 2, y))
    const height = hits.filter((hit) => button.contains(hit)).length
    const name = button.ariaLabel ?? button.textContent
    return height > 0 && deciding.includes(name) ? [[name, height >= 44 ? 'whole' : 'edge']] : []
  })
  return Object.fromEntries(found)
}

test.each([
  [844, 390, 209],
  [932, 430, 209],
  [667, 375, 200],
])(
  'on a phone of %i × %i px that lies on its side nothing is allowed or stopped unseen',
  async (...phone) => {
    const [, height, keyboard] = phone
    const room = height - keyboard
    const command = { toolName: 'bash', command: 'rm -rf dist' }
    await askLying(...phone, <PermissionSheet id="p" request={command} onDecide={() => {}} />)
    expect(withinReach(room)).toEqual({ 拒绝: 'whole', 允许一次: 'whole', 停止: 'whole' })

    const answering = { account: 'lin', questionId: 'lying', auth: () => null, onAnswer: async () => true }
    const options = ['林夏', '财务', '法务', '行政'].map((label) => ({ value: label, label }))
    const several = { question: '抄送给谁？', options, multiSelect: true, allowFreeText: true }
    await askLying(...phone, <QuestionSheet {...answering} request={several} onFold={() => {}} />)
    page.getByRole('button', { name: '法务' }).element().scrollIntoView()
    expect(withinReach(room)).toEqual({ 跳过: 'whole', 发送: 'whole', 停止: 'whole' })

    const asked = { question: '发给谁？', options: [] }
    await askLying(...phone, <QuestionSheet {...answering} request={asked} onFold={() => {}} />)
    await page.getByRole('textbox', { name: '你的回答' }).fill('发给林夏')
    expect(withinReach(room)).toEqual({ 跳过: 'whole', 发送: 'whole' })

    await askLying(...phone, <OvertakenAnswers ids={['lying']} />)
    await expect.element(page.getByRole('textbox', { name: '你写下的内容' })).toBeVisible()
    expect(withinReach(room)).toEqual({ 停止: 'whole' })
    answerDrafts.drop('lying')
  },
)
