import { type MachineTurn, machineTurnOf } from '#shared/transcript/envelopes/machineTurn.ts'

export interface MachineNote {
  /** To be translated. */
  title: string
  from?: string
  text: string
}

/** The card of what phone calls, colleagues and groups hand to the assistant in the place of a user's message. */
export function cardOf(turn: MachineTurn): MachineNote | undefined {
  switch (turn.kind) {
    case 'call-result': {
      const lines = turn.report.turns.map(({ content }) => content)
      return { title: '通话记录', from: turn.report.calleeName, text: lines.join('\n') }
    }
    case 'call-question':
      return { title: '通话记录', from: turn.report.calleeName, text: turn.report.question }
    case 'call-task':
      return { title: '电话任务', text: turn.prompt?.question ?? turn.text }
    case 'letter':
      return { title: turn.letter.label, from: turn.letter.from, text: turn.letter.body }
    case 'group-wake':
      return { title: '群聊', from: turn.group, text: turn.text }
    default:
      return undefined
  }
}

export function machineNote(text: string, messageId?: string): MachineNote | undefined {
  const turn = machineTurnOf(text, messageId)
  return turn && cardOf(turn)
}
