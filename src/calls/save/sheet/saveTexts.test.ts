/*
 * Checks every text about the saving of calls against the same entries, so that chip, row and
 * record card can't drift apart unnoticed. A table runs each state through all the text functions
 * at once; the tests after it look at which call the chip picks, at rounding, at the card's failed
 * status and at English.
 */
import { expect, test } from 'vitest'
import { prepareEnglish, setLocale, tr } from '#i18n/locale.ts'
import type { CallSaveView } from '../callSaveOutcome.ts'
import { newCallSaveEntry } from '../callSaveState.ts'
import { isCallSaveFailed, noteOf } from './callRecordSaveNote.ts'
import { chipOf } from './chipText.ts'
import {
  cleanUpText,
  formatCallDuration,
  formatSpoolBytes,
  heldOnPhoneText,
  hintOf,
  lengthText,
  stateText,
  untoldError,
} from './saveTexts.ts'

const mib = 1024 ** 2
/**
 * Stands in for the translation and gives back the key, so the expected texts are the Chinese ones
 * whatever the locale.
 */
const same = (text: string) => text

/**
 * An upload of 10 MiB with finished words; each case changes only what it is about.
 */
const entry = (about: Partial<CallSaveView> = {}): CallSaveView => ({
  ...newCallSaveEntry({
    account: 'mia',
    callId: 'call-0001',
    host: 'desk',
    peerName: '小舟',
    sessionId: 's1',
    startedAt: 0,
    upsertSupported: true,
  }),
  phase: 'upload',
  pcmBytes: 10 * mib,
  seconds: 218.45,
  finalized: true,
  recordWritten: true,
  ...about,
})

/**
 * The reason lies in failure here, but in lastError for a pause: the state text takes it from
 * there.
 */
const failed = { phase: 'failed', failure: '电脑磁盘空间不足' } as const
const paused = { phase: 'paused', lastError: '书房台式机离线' } as const

/**
 * What is left out must be undefined, so a row also says which texts don't appear.
 */
interface Told {
  chip: string
  state: string
  error?: string
  hint?: string
  cleanUp?: string
  note?: { text: string; failed: boolean }
}

// The first row has 6.2 of 10 MiB acknowledged, hence 62% in chip, state and note alike. In the
// rows with lastError, it is a separate error only where the state text doesn't contain it: a
// pause puts it in brackets, a failure repeats it only if it differs from failure.
test.each<[string, Partial<CallSaveView>, Told]>([
  [
    'an upload',
    { ackedBytes: 6.2 * mib + 44, lastError: '电脑端无响应' },
    {
      chip: '正在保存通话录音 · 小舟 · 62%',
      state: '正在保存通话录音 62%',
      error: '电脑端无响应',
      note: { text: '录音上传 62%', failed: false },
    },
  ],
  [
    'a call without sound',
    { phase: 'record', pcmBytes: 0, recordWritten: undefined },
    { chip: '正在保存通话记录 · 小舟', state: '正在保存通话文字' },
  ],
  [
    'a failure, whose reason is told once',
    { ...failed, lastError: failed.failure },
    {
      chip: '通话录音保存失败 · 小舟',
      state: '通话录音保存失败：电脑磁盘空间不足',
      note: { text: '录音上传失败：电脑磁盘空间不足', failed: true },
    },
  ],
  [
    'a failure with a later trouble',
    { ...failed, lastError: '正在迁移' },
    {
      chip: '通话录音保存失败 · 小舟',
      state: '通话录音保存失败：电脑磁盘空间不足',
      error: '正在迁移',
      note: { text: '录音上传失败：电脑磁盘空间不足', failed: true },
    },
  ],
  [
    'a pause, which looks like a failure from afar',
    paused,
    {
      chip: '通话录音保存失败 · 小舟',
      state: '等待网络/电脑…（书房台式机离线）',
      hint: '回到 App 并联网后继续上传',
      note: { text: '录音上传已暂停，回到 App 并联网后继续', failed: true },
    },
  ],
  [
    'a pause before the words are saved',
    { phase: 'paused', spoolLost: true, lastError: '离线；通话文字还没保存到电脑上' },
    {
      chip: '通话录音保存失败 · 小舟',
      state: '等待网络/电脑…（离线；通话文字还没保存到电脑上）',
      hint: '回到 App 并联网后保存通话文字',
      note: { text: '录音上传已暂停，回到 App 并联网后继续', failed: true },
    },
  ],
  [
    'a recording that only has to go from the phone',
    { ...paused, attached: true, lastError: '目录还在' },
    {
      chip: '通话录音已保存，手机上的录音文件还没删掉 · 小舟',
      state: '通话录音已保存，手机上的录音文件还没删掉',
      error: '目录还在',
      cleanUp: '删除手机上的录音文件',
      note: { text: '通话录音已保存，手机上的录音文件还没删掉', failed: false },
    },
  ],
  [
    'a recording that is being given up',
    { ...failed, abandonRequested: true, abandoning: true },
    { chip: '正在放弃 · 小舟', state: '正在放弃…', note: { text: '正在放弃录音…', failed: false } },
  ],
  [
    'one that waits to be given up',
    { ...failed, abandonRequested: true, lastError: '放弃未完成：离线' },
    {
      chip: '放弃未完成 · 小舟',
      state: '放弃未完成，联网后继续放弃',
      error: '放弃未完成：离线',
      note: { text: '已选择放弃录音，联网后把记录改成「已放弃」', failed: true },
    },
  ],
  [
    'one whose file is left',
    { ...failed, abandonRequested: true, abandonNoteWritten: true },
    {
      chip: '放弃未完成 · 小舟',
      state: '已放弃，手机上的录音文件还没删掉',
      note: { text: '已放弃录音，手机上的录音文件稍后再删', failed: true },
    },
  ],
])('%s', (_, about, told) => {
  const one = entry(about)
  // The row's values are spread last and so win over the undefined ones.
  expect({
    chip: chipOf({ entries: [one], notes: [] }, same)?.text,
    state: stateText(one, same),
    error: untoldError(one),
    hint: hintOf(one, same),
    cleanUp: cleanUpText(one, same),
    note: noteOf(one, same),
  }).toEqual({ error: undefined, hint: undefined, cleanUp: undefined, note: undefined, ...told })
})

test('the chip tells what needs somebody before what goes on by itself, and of the oldest such call', () => {
  // The name comes after the other changes, so none of them can replace it.
  const named = (peerName: string, about: Partial<CallSaveView> = {}) => entry({ ...about, peerName })
  // News of a saved call is always there, to show that any entry goes before it.
  const chip = (...entries: CallSaveView[]) =>
    chipOf({ entries, notes: [], saved: { peer: '阿栗', audio: false } }, same)
  // The second and third call share the state failed, so their order decides, though only the
  // third has the phase failed.
  expect(chip(named('一'), named('二', paused), named('三', failed))).toEqual({
    text: '通话录音保存失败 · 二',
    tone: 'failed',
  })
  // A failed call that is to be given up no longer counts as failed but as waiting, with the same
  // tone.
  expect(chip(named('一'), named('二', { abandonRequested: true, phase: 'failed' }))?.tone).toBe('failed')
  expect(chip()).toEqual({ text: '通话记录已保存 · 阿栗', tone: 'done' })
})

test('lengths and sizes', () => {
  // Minutes go on past the hour: 3725 seconds are 62 times 60 and 5. A negative length counts as
  // none.
  expect([59, 75, 3725, -1].map(formatCallDuration)).toEqual(['59s', '1m15s', '62m05s', '0s'])
  // Megabytes are rounded to whole ones, 1.4 to 1, while gigabytes keep two decimals.
  expect([2048, 1.4 * mib, 1.25 * 1024 * mib].map(formatSpoolBytes)).toEqual(['2 KB', '1 MB', '1.25 GB'])
  // 218.45 seconds lose their fraction: 3 times 60 and 38.
  expect(lengthText(entry(), same)).toBe('3m38s · 10 MB')
  // Without sound the length comes from wallMs, 4000 ms, although seconds is still 218.45, and no
  // size is given.
  expect(lengthText(entry({ pcmBytes: 0, wallMs: 4000, upsertSupported: false }), same)).toBe(
    '4s · 电脑版本较旧：逐字稿将在录音上传后保存',
  )
  const held = (...sizes: number[]) =>
    heldOnPhoneText(
      sizes.map((size) => entry({ pcmBytes: size * mib })),
      same,
    )
  // The sizes are added up before it is decided whether they are worth telling: 300 MB are, 150 MB
  // aren't.
  expect([held(100, 100, 100), held(100, 50)]).toEqual(['手机上暂存 300 MB', undefined])
})

// A note overrules the record, even one that says failed; only without a note does the record's
// own status count.
test.each([
  [{ text: '录音上传 5%', failed: false }, 'failed', false],
  [undefined, 'none', true],
  [undefined, 'recorded', false],
])('with the note %j a record that says "%s" has failed: %s', (note, kind, isFailed) => {
  expect(isCallSaveFailed(note, kind)).toBe(isFailed)
})

// Uses the real translation, unlike the tests above. An unknown reason such as EIO stays as it is,
// while a known one is translated inside the sentence around it.
test('reasons are told in English, too', async () => {
  await prepareEnglish()
  setLocale('en')
  expect([
    stateText(entry({ phase: 'failed', failure: 'EIO' }), tr),
    stateText(entry({ phase: 'paused', lastError: '正在迁移' }), tr),
  ]).toEqual([
    'Call recording could not be saved: EIO',
    'Waiting for network / computer… (The conversation is being moved)',
  ])
})
