/*
 * Builds the stored sentence from a main reason, a remark on estimated figures, and notes about
 * earlier pauses and drift.
 */
import { countCodePoints } from '#shared/text/codePoints.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import type { RecordingStop } from './recording.ts'
import { driftNote, isRepeated, lostTime, maxStopChars, reasonText } from './stopTexts.ts'

const estimate = '按系统时钟推算，系统校时也会算进去，次数和时长可能不准'

/** Why a recording stopped or lost time, in Chinese and at most 200 characters, as the call's record keeps it. */
export function recordingStopText(stop: RecordingStop): string {
  // The notes come first because their length decides how many characters the reason may take.
  const notes = earlierPauses(stop) + driftNote(stop)
  return withEstimate(stop, reasonText(stop, maxStopChars - countCodePoints(notes))) + notes
}

function withEstimate({ reason, estimated, gaps }: RecordingStop, text: string) {
  if (reason === 'suspended' && estimated) return `${text}；${estimate}`
  if (reason !== 'gap' || !(estimated || gaps?.estimated)) return text
  const note = `（${estimate}）`
  // For a single pause the remark goes right behind the length it qualifies, before the closing
  // clause; for repeated ones it goes at the end.
  return isRepeated(gaps) ? text + note : text.replace('，那一段', `${note}，那一段`)
}

function earlierPauses({ reason, gaps }: RecordingStop) {
  // When the reason is itself a gap, its pauses are left to the main text, so they aren't told
  // twice.
  if (reason === 'gap' || !gaps?.count) return ''
  const when = `${gaps.count > 1 ? '第一次' : ''}在 {at}${gaps.estimated ? `；${estimate}` : ''}`
  return fillPlaceholders(
    `；此前通话中还被系统挂起过 {count} 次，共约 {n} 秒没录上（${when}）`,
    lostTime(gaps),
  )
}
