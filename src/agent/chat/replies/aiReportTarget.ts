/*
 * Builds the report of an assistant's reply: the target with its text, media, model and place, and
 * the subject line shown for it. The kind of assistant comes from the transcript's record and the
 * binding, the text goes through several steps that make it readable, and the subject is made from
 * the same text and focus.
 */
import { replyText } from '#agent/render/message/replyContent.ts'
import { currentLocale, tr } from '#i18n/locale.ts'
import { replyForPeople } from '#markdown/replyForPeople.ts'
import type { ReportTarget } from '#people/reports/reports.ts'
import { buildContentReport, reportFocusSummary, reportSurface } from '#shared/media/contentReports.ts'
import { type MediaItem, messageMediaItems } from '#shared/media/mediaItems.ts'
import { type HostedModel, modelLabel } from '#shared/models/hostedModels.ts'
import { attachmentKindLabel, type KindLabel } from '#shared/transcript/attachments/chatFile.ts'
import { readableMessageWithFiles } from '#shared/transcript/readableText.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

export interface ReplyReport {
  target: ReportTarget
  subject: string
}

/**
 * Keyed by the kind that reportFocusSummary returns; a kind that isn't listed gets the subject of
 * a reply.
 */
const aiReportSubjects: Record<string, string> = {
  reply: 'AI 回复',
  image: 'AI 生成的图片',
  video: 'AI 生成的视频',
  audio: 'AI 生成的声音',
}

interface Reported {
  reply: SessionMessage
  /** One picture, sound or video of it; else it is all of it. */
  focus: MediaItem | undefined
}

/** What the moderators get to see of a reply that somebody reports. */
export function aiReportTarget(
  { binding, transcript }: Pick<ConversationCoordinator, 'binding' | 'transcript'>,
  models: readonly HostedModel[],
  { reply, focus }: Reported,
): ReplyReport {
  const { colleague, colleagueId } = transcript.snapshot().record ?? {}
  const isColleague = Boolean(colleague || colleagueId)
  // A colleague in the record outranks the world, so one in the 'workspace' world still counts as
  // 'colleague'. On a phone binding, 'phone' replaces this value in the surface below.
  const assistant = isColleague ? 'colleague' : binding.world === 'workspace' ? 'assistant' : 'code'
  const kindLabel: KindLabel = (kind) => tr(attachmentKindLabel(kind))
  const text = replyForPeople(readableMessageWithFiles(replyText(reply), kindLabel, reply.id))
  const ai = buildContentReport({
    surface: reportSurface(binding.isPhone ? 'phone' : assistant, binding.isCloudHost),
    session: binding.id,
    agent: colleague?.name,
    message: reply.id,
    text,
    media: focus ? [focus] : messageMediaItems(reply.content),
    model: modelLabel(models, reply.model) ?? reply.model,
    modelId: reply.model,
    at: reply.createdAt,
  })
  return { target: { kind: 'ai', ai }, subject: aiReportSubject({ text, focus }) }
}

function aiReportSubject(reported: { text: string; focus: MediaItem | undefined }) {
  const { kind, detail } = reportFocusSummary(reported)
  const subject = tr(aiReportSubjects[kind] ?? aiReportSubjects.reply!)
  const colon = currentLocale() === 'en' ? ': ' : '：'
  // Without a detail the colon goes too: subject 'A' with detail 'b' gives 'A: b' in English, and
  // 'A' alone if the detail is empty.
  return [subject, detail].filter(Boolean).join(colon)
}
