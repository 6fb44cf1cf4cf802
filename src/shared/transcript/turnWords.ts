import type { CallQuestionReport, CallResultReport } from '../calls/callReports.ts'
import { formatPhoneNumber } from '../calls/phoneNumber.ts'
import { placesByName } from '../text/locationBlocks.ts'
import type { Translate } from '../text/translate.ts'
import { machineTurnOf } from './envelopes/machineTurn.ts'

export interface TurnWords {
  text: string
  /** What the turn tells of, to be translated when it is drawn. */
  about?: string
}

/** What a user's turn says, where only words can stand; `read` knows how files and forwards show there. */
export function turnWords(
  text: string,
  messageId: string,
  read: (text: string, messageId: string) => string,
): TurnWords {
  const turn = machineTurnOf(text, messageId)
  switch (turn?.kind) {
    case 'call-result':
      return { about: '通话结果', text: calleeOf(turn.report) }
    case 'call-question':
      return { about: '电话里对方在问', text: calleeOf(turn.report) }
    case 'call-task':
      return { text: turn.prompt?.question ?? turn.text }
    case 'letter': {
      const { from, to, body } = { to: undefined, ...turn.letter }
      return { text: [from || to, placesByName(body)].filter(Boolean).join(': ') }
    }
    case 'group-wake':
      return { text: [turn.group, turn.text].filter(Boolean).join(': ') }
    default:
      return { text: placesByName(read(text, messageId)) }
  }
}

/** What a user's turn says in one text, in the language of now. */
export const toldTurn = ({ about, text }: TurnWords, tr: Translate) =>
  about ? `${tr(about)} · ${text}` : text

const calleeOf = ({ calleeName, number }: CallResultReport | CallQuestionReport) =>
  calleeName || formatPhoneNumber(number)
