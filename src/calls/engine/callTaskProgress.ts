import { isRecord } from '#shared/records.ts'
import { clipText } from './callText.ts'
import { finishedReply, isRunActivity, type RunEvent } from './runEvents.ts'
import { speakableText } from './speakableText.ts'
import { toolSpeechText } from './toolSpeech.ts'

/** How far the computer has got with a task. */
export interface CallTaskProgress {
  /** How many tools have been called. */
  steps: number
  /** What the latest one does, in words that can be said aloud. */
  step?: string
  /** What the assistant itself wrote when it last called a tool. */
  note?: string
  /** The count of steps at that moment. */
  noteStep?: number
  phase?: 'permission' | 'compacting' | 'retrying'
  started?: true
}

const failedMark = '(这一步报错)'
const failedStepLimit = 53

/** The progress after one more event of the run: the same object when the event changes nothing. */
export function foldRunEvent(progress: CallTaskProgress, event: RunEvent): CallTaskProgress {
  const started =
    progress.started || !isRunActivity(event) ? progress : { ...progress, started: true as const }
  return Object.hasOwn(folds, event.type) ? folds[event.type]!(started, event) : started
}

type Fold = (progress: CallTaskProgress, event: RunEvent) => CallTaskProgress

/** The model writes again. */
const goesOn = (progress: CallTaskProgress) =>
  progress.phase === 'retrying' || progress.phase === 'compacting' ? withoutPhase(progress) : progress

const withoutPhase = ({ phase: _, ...progress }: CallTaskProgress): CallTaskProgress => progress

const endOf =
  (phase: CallTaskProgress['phase']): Fold =>
  (progress) =>
    progress.phase === phase ? withoutPhase(progress) : progress

const folds: Record<string, Fold> = {
  'tool-call': (progress, { block }) => {
    const { name, input } = isRecord(block) ? block : {}
    const step = toolSpeechText(typeof name === 'string' ? name : '', input)
    return { ...goesOn(progress), steps: progress.steps + 1, step }
  },
  'tool-call-start': goesOn,
  'message-start': goesOn,
  'tool-result': (progress, { result }) => {
    const { step } = progress
    if (!isRecord(result) || result.isError !== true || !step || step.endsWith(failedMark)) return progress
    return { ...progress, step: clipText(step, failedStepLimit) + failedMark }
  },
  'message-stop': (progress, event) => {
    const reply = finishedReply(event)
    const next = goesOn(progress)
    if (!reply?.usesTool || !reply.texts.length) return next
    const { note: _, ...others } = next
    const note = speakableText(reply.texts.join(' '))
    return { ...others, ...(note && { note }), noteStep: Math.max(1, progress.steps) }
  },
  'permission-asked': (progress) => ({ ...progress, phase: 'permission' }),
  'permission-resolved': endOf('permission'),
  'compaction-start': (progress) => ({ ...progress, phase: 'compacting' }),
  compaction: endOf('compacting'),
  'turn-retry': (progress) => ({ ...progress, phase: 'retrying' }),
}
