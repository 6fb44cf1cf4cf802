import { parseCallQuestionReport, parseCallResultReport } from '#shared/calls/callReports.ts'
import { parseCallTaskPrompt } from '#shared/calls/taskPrompts.ts'
import { callMarkerKind, stripCallToolMarker } from '#shared/transcript/callMarkers.ts'
import { parseInboundEnvelope } from '#shared/transcript/envelopes.ts'
import { parseWorkbenchOrigin } from '#shared/transcript/groupTurns.ts'

interface MachineNote {
  /** To be translated. */
  title: string
  from?: string
  text: string
}

/** What phone calls, colleagues and groups hand to the assistant in the place of a user's message. */
export function machineNote(text: string): MachineNote | undefined {
  const result = parseCallResultReport(text)
  if (result) {
    const lines = result.turns.map(({ content }) => content)
    return { title: '通话记录', from: result.calleeName, text: lines.join('\n') }
  }
  const question = parseCallQuestionReport(text)
  if (question) return { title: '通话记录', from: question.calleeName, text: question.question }
  const letter = parseWorkbenchOrigin(text) ?? parseInboundEnvelope(text)
  if (letter) return { title: letter.label, from: letter.from, text: letter.body }
  if (callMarkerKind(text) !== 'tool' && !parseCallTaskPrompt(text)) return undefined
  const task = stripCallToolMarker(text)
  return { title: '电话任务', text: parseCallTaskPrompt(task)?.question ?? task }
}
