/*
 * Boils all entries down to one line and a tone for the chip. The most urgent state that occurs
 * picks the entry, and that entry alone gives the words; news of a saved call is told only when no
 * entry has anything to say.
 */
import { assistantNameText } from '#shared/hosts/sessionColleague.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { CallSaveView } from '../callSaveOutcome.ts'
import { callSaveUploadPercent } from '../callSaveState.ts'
import type { SavesView } from './AccountSaves.ts'
import {
  callSaveSettledText,
  hasAudio,
  isUploading,
  type SaveState,
  savedText,
  saveStateOf,
} from './saveTexts.ts'

export interface Chip {
  text: string
  tone: 'failed' | 'busy' | 'done'
}

/** What comes first is told first. */
const urgency: readonly SaveState[] = ['failed', 'abandonPending', 'abandoning', 'settled', 'active']

/** How all the saving goes, in a line; nothing when there is nothing to tell. */
export function chipOf({ entries, saved }: SavesView, tr: Translate): Chip | undefined {
  // Goes by state first and by age second: with an upload, a paused and a failed call, in that
  // order, the paused one is told, as both it and the failed one count as failed.
  for (const state of urgency) {
    const entry = entries.find((one) => saveStateOf(one) === state)
    if (entry) return { text: textOf(state, entry, tr), tone: toneOf(state) }
  }
  return (
    saved && { text: `${savedText(saved.audio, tr)} · ${assistantNameText(saved.peer, tr)}`, tone: 'done' }
  )
}

/**
 * Giving up that got stuck looks like a failure; giving up that is under way is merely busy.
 */
function toneOf(state: SaveState) {
  if (state === 'failed' || state === 'abandonPending') return 'failed'
  return state === 'settled' ? 'done' : 'busy'
}

function textOf(state: SaveState, entry: CallSaveView, tr: Translate) {
  const peerName = assistantNameText(entry.peerName, tr)
  switch (state) {
    case 'failed':
      return `${tr('通话录音保存失败')} · ${peerName}`
    case 'abandonPending':
      return `${tr('放弃未完成')} · ${peerName}`
    case 'abandoning':
      return `${tr('正在放弃')} · ${peerName}`
    case 'settled':
      return `${callSaveSettledText(entry, tr)} · ${peerName}`
    // A percentage follows only during the upload.
    case 'active': {
      const text = hasAudio(entry) ? tr('正在保存通话录音') : tr('正在保存通话记录')
      return `${text} · ${peerName}${isUploading(entry) ? ` · ${callSaveUploadPercent(entry)}%` : ''}`
    }
  }
}
