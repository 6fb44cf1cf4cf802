import { expect, test, vi } from 'vitest'
import { mentionCandidates } from '#markdown/mentions/mentionCandidates.ts'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import type { StoredVoiceDraft } from '#media/audio/recorder/voiceDrafts.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { mentionedAccounts } from '#shared/im/mentions.ts'
import { ChatVoice } from './ChatVoice.ts'
import { drawerHeight } from './drawer/drawerHeight.ts'
import { StickerDrawer } from './drawer/StickerDrawer.ts'
import { mentionable, mentionRoster } from './mentionPeople.ts'

const keyboard = (liveHeight: number) => ({ open: liveHeight > 100, liveHeight, rememberedHeight: 300 })

function drawerOn(hasKeyboard: boolean) {
  const clock = new ManualClock()
  const drawer = new StickerDrawer(clock, () => hasKeyboard)
  drawer.open()
  return { clock, drawer, state: () => drawer.snapshot().state }
}

test('the drawer holds its place until the keyboard is there', () => {
  const { drawer, state } = drawerOn(true)
  drawer.closeToKeyboard()
  drawer.keyboardChanged(keyboard(200))
  expect(state()).toBe('returning')
  drawer.keyboardChanged(keyboard(297))
  expect(state()).toBe('closed')
})

test('a keyboard that stops half-way or never comes keeps the drawer only for a moment', async () => {
  const { clock, drawer, state } = drawerOn(true)
  drawer.closeToKeyboard()
  drawer.keyboardChanged(keyboard(200))
  await clock.advance(181)
  expect(state()).toBe('closed')
  drawer.open()
  drawer.closeToKeyboard()
  await clock.advance(381)
  expect(state()).toBe('closing')
  drawer.open()
  await clock.advance(1000)
  expect(state()).toBe('open')
})

test('without an on-screen keyboard the field closes the drawer at once', () => {
  const { drawer, state } = drawerOn(false)
  drawer.closeToKeyboard()
  expect(state()).toBe('closed')
})

test.each([
  ['as high as the keyboard', { width: 390, height: 844, keyboard: 336 }, 336],
  ['usual before a keyboard was seen', { width: 390, height: 844, keyboard: 0 }, 320],
  ['at most half the window', { width: 390, height: 600, keyboard: 400 }, 312],
  ['low on its side', { width: 844, height: 390, keyboard: 0 }, 203],
])('the drawer is %s', (_, room, height) => expect(drawerHeight(room)).toBe(height))

test('members answer to remark, name and pinyin, and the right one is told', () => {
  const info = {
    members: ['lin', 'ming', 'me'].map((username) => ({ username, role: 'member' as const, joinedAt: 0 })),
    agents: [{ colleagueId: 'c1', name: '小满', title: '', avatar: '', owner: 'me', currentModelLabel: '' }],
  }
  const names: Record<string, object> = {
    lin: { remark: '夏夏', nickname: '林夏' },
    ming: { nickname: '周明' },
  }
  const fieldsOf = (account: string) => ({ account, ...names[account] })
  const nameOf = (account: string) => (account === 'lin' ? '夏夏' : '周明')
  const found = (query: string) =>
    mentionCandidates(mentionRoster(info, { fieldsOf }, query), 'me', query, nameOf)
  for (const query of ['夏', 'linxia', 'xiax', 'lin']) {
    expect(found(query).map(({ username }) => username)).toEqual(['lin'])
    const text = `@${found(query)[0]!.insert} 在吗`
    expect(mentionedAccounts(text, mentionable(mentionRoster(info, { fieldsOf })))).toEqual(['lin'])
  }
})

const recording: VoiceDraft = {
  blob: new Blob(['sound']),
  url: '',
  mediaType: 'audio/webm',
  extension: 'webm',
  durationMs: 3000,
  waveform: [],
}

function voiceWith(send: () => Promise<boolean>) {
  const kept = new Map<string, StoredVoiceDraft>()
  const drafts = {
    load: async (key: string) => kept.get(key),
    save: async (key: string, draft: StoredVoiceDraft) => void kept.set(key, draft),
    remove: async (key: string) => void kept.delete(key),
  }
  const make = () => new ChatVoice({ key: 'k', drafts, newId: () => 'id', send })
  return { kept, make }
}

test('an interrupted recording waits, also in the next run, and is sent once', async () => {
  const send = vi.fn(async () => true)
  const { kept, make } = voiceWith(send)
  await make().take(recording, false)
  expect(send).not.toHaveBeenCalled()
  const next = make()
  next.start()
  await vi.waitFor(() => expect(next.snapshot().draft).toBeDefined())
  await Promise.all([next.send(), next.send()])
  expect(send).toHaveBeenCalledOnce()
  expect(next.snapshot().draft).toBeUndefined()
  expect(kept.size).toBe(0)
})

test('a recording that the phone could not take for sending is still there', async () => {
  const { kept, make } = voiceWith(async () => false)
  const voice = make()
  await voice.take(recording, true)
  expect(voice.snapshot().draft).toBeDefined()
  expect(kept.size).toBe(1)
})
