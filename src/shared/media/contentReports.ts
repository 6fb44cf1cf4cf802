import { definedFields } from '../definedFields.ts'
import { countCodePoints, firstCodePoints } from '../text/codePoints.ts'
import { plainTextSummary } from '../text/plainTextSummary.ts'
import { cleanName, type MediaItem } from './mediaItems.ts'

const mediaLimit = 10

/** What the assistant wrote that somebody reports as harmful. */
export interface ContentReport {
  /** Where it was written: "code", "assistant", "colleague", "phone" or "cloud". */
  surface: string
  session: string
  message?: string
  model?: string
  modelId?: string
  agent?: string
  text?: string
  /** The length of the whole text. */
  textLength?: number
  media?: MediaItem[]
  /** The number of all media, when some are left out. */
  mediaTotal?: number
  at?: number
}

interface ReportedOutput {
  surface: string
  session: string
  message?: string
  model?: string
  modelId?: string
  agent?: string
  text?: string
  media?: readonly MediaItem[]
  at?: number
}

export function buildContentReport(output: ReportedOutput): ContentReport {
  const { surface, session, message, media = [], at = 0 } = output
  const text = output.text?.trim()
  const model = cleanName(output.model ?? '', 120)
  const modelId = cleanName(output.modelId ?? '', 200)
  return definedFields({
    surface,
    session,
    message: message || undefined,
    model: model || undefined,
    modelId: modelId && modelId !== model ? modelId : undefined,
    agent: cleanName(output.agent ?? '', 120) || undefined,
    text: text ? firstCodePoints(text, 4000) : undefined,
    textLength: text ? countCodePoints(text) : undefined,
    media: media.length ? media.slice(0, mediaLimit).map((item) => ({ ...item })) : undefined,
    mediaTotal: media.length > mediaLimit ? media.length : undefined,
    at: at > 0 && Number.isFinite(at) ? Math.floor(at) : undefined,
  })
}

/** What the report is about, in one line. */
export const reportFocusSummary = ({ text, focus }: { text?: string; focus?: MediaItem }, max = 80) =>
  focus
    ? { kind: focus.kind, detail: plainTextSummary(focus.name ?? '', max) }
    : { kind: 'reply', detail: plainTextSummary(text, max) }

export const reportSurface = (surface: string, cloud: boolean) =>
  cloud && surface !== 'chat' ? 'cloud' : surface

/** Whether the relay refused the report because it is too old to know such reports. */
export const isReportBadRequest = (status: number, code: unknown) =>
  status === 400 && code !== 'report_invalid'
