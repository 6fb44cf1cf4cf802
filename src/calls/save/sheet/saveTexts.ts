import { isNativeApp } from '#platform/native.ts'
import { assistantNameText } from '#shared/hosts/sessionColleague.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import type { CallSaveNote, CallSaveView } from '../callSaveOutcome.ts'
import { callSaveUploadPercent, isCallSaveFinalized, isHostSettled } from '../callSaveState.ts'
import { translateSaveReason, withReason } from '../saveReasons.ts'

export type SaveState =
  | 'abandoning'
  /** Given up by the user, which the computer or the phone's files don't show yet. */
  | 'abandonPending'
  /** The computer has everything; the phone's files are left. */
  | 'settled'
  | 'failed'
  | 'active'

export function saveStateOf(entry: CallSaveView): SaveState {
  if (entry.abandoning) return 'abandoning'
  if (entry.abandonRequested) return 'abandonPending'
  if (isSettledPaused(entry)) return 'settled'
  return entry.phase === 'failed' || entry.phase === 'paused' ? 'failed' : 'active'
}

const isSettledPaused = (entry: CallSaveView) => entry.phase === 'paused' && isHostSettled(entry)

export const hasAudio = ({ pcmBytes }: Pick<CallSaveView, 'pcmBytes'>) => pcmBytes > 0

/** The words of the call aren't on the computer yet either. */
const isTranscriptPending = (entry: CallSaveView) =>
  (entry.spoolLost === true || !isCallSaveFinalized(entry)) &&
  entry.lastError?.includes('通话文字还没保存到电脑上') === true

/** The recording itself is on its way. */
export const isUploading = (entry: CallSaveView) =>
  saveStateOf(entry) === 'active' && hasAudio(entry) && (entry.phase === 'upload' || entry.phase === 'dir')

export const savedText = (withAudio: boolean, tr: Translate) =>
  withAudio ? tr('通话录音已保存') : tr('通话记录已保存')

function callSavePhaseText(entry: CallSaveView, tr: Translate): string {
  switch (entry.phase) {
    case 'recording':
      return tr('通话中')
    case 'finalize':
      return tr('正在收尾录音')
    case 'record':
      return entry.upsertSupported ? tr('正在保存通话文字') : tr('正在保存通话记录')
    case 'dir':
    case 'upload':
      return hasAudio(entry)
        ? `${tr('正在保存通话录音')} ${callSaveUploadPercent(entry)}%`
        : tr('正在保存通话记录')
    case 'attach':
      return tr('正在写入通话记录')
    case 'cleanup':
      return tr('正在清理')
    case 'done':
      return savedText(hasAudio(entry), tr)
    case 'failed':
      return withReason(tr('通话录音保存失败'), failureOf(entry), tr)
    case 'paused': {
      const reason = entry.lastError ? translateSaveReason(entry.lastError, tr) : tr('暂时连不上')
      return fillPlaceholders(tr('{text}（{reason}）'), { text: tr('等待网络/电脑…'), reason })
    }
  }
}

export const failureOf = ({ failure, lastError }: CallSaveView) => failure || lastError || ''

/** For an entry of which only the phone's files are left. */
export function callSaveSettledText(entry: CallSaveView, tr: Translate): string {
  if (entry.nothingToSave) return tr('手机上的临时录音文件还没删掉')
  if (entry.spoolLost) {
    return isNativeApp
      ? tr('录音文件已丢失，通话文字已保存；手机上剩下的文件还没删掉')
      : tr('录音已丢失，通话文字已保存')
  }
  return hasAudio(entry)
    ? tr('通话录音已保存，手机上的录音文件还没删掉')
    : tr('通话记录已保存，手机上的临时录音文件还没删掉')
}

export function callSaveNoteText({ kind, reason, ...about }: CallSaveNote, tr: Translate): string {
  const peerName = assistantNameText(about.peerName, tr)
  switch (kind) {
    case 'orphan':
      return withReason(tr('手机上有一份通话录音删不掉'), reason, tr)
    case 'transcript':
      return withReason(`${tr('已删除通话录音，通话文字也没能保存到电脑上')} · ${peerName}`, reason, tr)
    case 'record':
      return withReason(
        `${tr('已删除通话录音，但电脑上的通话记录没能改成「已放弃」')} · ${peerName}`,
        reason,
        tr,
      )
  }
}

/** "59s", "1m15s". */
export function formatCallDuration(lastedSeconds: number) {
  const seconds = Math.max(0, Math.round(lastedSeconds))
  if (seconds < 60) return `${seconds}s`
  return `${Math.floor(seconds / 60)}m${String(seconds % 60).padStart(2, '0')}s`
}

const mib = 1024 ** 2
const gib = 1024 ** 3

/** "512 KB", "70 MB", "1.25 GB". */
export function formatSpoolBytes(bytes: number) {
  if (bytes >= gib) return `${(bytes / gib).toFixed(2)} GB`
  return bytes >= mib ? `${Math.round(bytes / mib)} MB` : `${Math.round(bytes / 1024)} KB`
}

const worthTellingBytes = 200 * mib

/** How much room the recordings take up that the computers don't have yet; nothing when it is little. */
export function heldOnPhoneText(entries: readonly CallSaveView[], tr: Translate) {
  const held = entries.reduce((sum, { landedPath, pcmBytes }) => sum + (landedPath ? 0 : pcmBytes), 0)
  return held > worthTellingBytes ? `${tr('手机上暂存')} ${formatSpoolBytes(held)}` : undefined
}

/** How long the call took, and what else is to know about it. */
export function lengthText(entry: CallSaveView, tr: Translate) {
  const { pcmBytes, seconds, upsertSupported, wallMs } = entry
  return [
    formatCallDuration(hasAudio(entry) ? seconds : wallMs / 1000),
    ...(hasAudio(entry) ? [formatSpoolBytes(pcmBytes)] : []),
    ...(upsertSupported ? [] : [tr('电脑版本较旧：逐字稿将在录音上传后保存')]),
  ].join(' · ')
}

export function stateText(entry: CallSaveView, tr: Translate) {
  switch (saveStateOf(entry)) {
    case 'abandoning':
      return tr('正在放弃…')
    case 'abandonPending':
      return entry.abandonNoteWritten
        ? tr('已放弃，手机上的录音文件还没删掉')
        : tr('放弃未完成，联网后继续放弃')
    case 'settled':
      return callSaveSettledText(entry, tr)
    default:
      return callSavePhaseText(entry, tr)
  }
}

/** What makes a paused save go on. */
export function hintOf(entry: CallSaveView, tr: Translate) {
  if (entry.phase !== 'paused' || saveStateOf(entry) !== 'failed') return undefined
  return isTranscriptPending(entry) ? tr('回到 App 并联网后保存通话文字') : tr('回到 App 并联网后继续上传')
}

/** The last error, unless the state's text has it already. */
export function untoldError(entry: CallSaveView) {
  const { lastError, phase } = entry
  const isTold = saveStateOf(entry) === 'failed' && (phase === 'paused' || lastError === failureOf(entry))
  return isTold ? undefined : lastError
}

/** What is left to be done when the computer has everything; nothing as long as it hasn't. */
export function cleanUpText(entry: CallSaveView, tr: Translate) {
  if (entry.abandonRequested || !isHostSettled(entry)) return undefined
  if (!entry.spoolLost) return tr('删除手机上的录音文件')
  return isNativeApp ? tr('清理手机上剩下的文件') : tr('完成')
}
