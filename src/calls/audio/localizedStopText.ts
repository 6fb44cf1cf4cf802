/*
 * Words the note about a recording that stopped or lost time. Chinese is left entirely to
 * recordingStopText; for other languages the translated reason, a warning about estimates, earlier
 * pauses and clock drift are joined in that order.
 */
import { currentLocale, fillPlaceholders, tr } from '#i18n/locale.ts'
import type { RecordingStop } from './recording.ts'
import { recordingStopText } from './recordingStopText.ts'
import { driftNote, type Fill, lostTime, maxStopChars, reasonText } from './stopTexts.ts'

/**
 * Translation comes before filling in, because the text is looked up with its placeholders, such
 * as {count}, still in it.
 */
const translated: Fill = (text, values = {}) => fillPlaceholders(tr(text), values)

const estimate = () => tr('（按系统时钟推算，系统校时也会算进去，次数和时长可能不准）')

/** Why a recording stopped or lost time, in the language of the app. */
export function localizedStopText(stop: RecordingStop): string {
  if (currentLocale() === 'zh') return recordingStopText(stop)
  const { reason, estimated, gaps } = stop
  // For a 'gap' the estimate in gaps counts here, since earlierPauses says nothing for that
  // reason. For other reasons earlierPauses adds the warning about gaps itself.
  const isEstimate =
    (reason === 'suspended' && estimated) || (reason === 'gap' && (estimated || gaps?.estimated))
  return (
    reasonText(stop, translated, maxStopChars) +
    (isEstimate ? estimate() : '') +
    earlierPauses(stop) +
    driftNote(stop, translated)
  )
}

function earlierPauses({ reason, gaps }: RecordingStop) {
  if (reason === 'gap' || !gaps?.count) return ''
  const text = translated(
    '；此前通话中还被系统挂起过 {count} 次，共约 {n} 秒没录上（在 {at}）',
    lostTime(gaps),
  )
  return gaps.estimated ? text + estimate() : text
}
