import { lazyCard } from './lazyCard.tsx'

/**
 * What a message can hold besides words and pictures. Whoever brings a new kind adds its card here and draws it as
 * `<cards.kind />`.
 */
export const cards = {
  /** Goes along with a message: a file or a video, by its reference. */
  attachment: lazyCard(
    async () => (await import('./attachments/AttachmentEntryCard.tsx')).AttachmentEntryCard,
  ),
  /** A sound that a tool has made, or that a reply presents. */
  sound: lazyCard(async () => (await import('./media/ToolAudioCard.tsx')).ToolAudioCard),
  /** A video that a tool has made. */
  generatedVideo: lazyCard(async () => (await import('./media/GeneratedVideoCard.tsx')).GeneratedVideoCard),
  /** A small app that the assistant has made or found. */
  miniApp: lazyCard(async () => (await import('#miniapps/host/ToolMiniAppCard.tsx')).ToolMiniAppCard),
  /** A small page that a model has written. */
  widget: lazyCard(async () => (await import('./widgets/WidgetFrame.tsx')).WidgetFrame),
  /** A telephone call that the assistant places for the user. */
  outboundCall: lazyCard(
    async () => (await import('#voice/dial/card/OutboundCallToolCard.tsx')).OutboundCallToolCard,
  ),
  /** What it did about one that goes on or is planned. */
  outboundCallAction: lazyCard(
    async () => (await import('#voice/dial/card/OutboundCallActionRow.tsx')).OutboundCallActionRow,
  ),
  /** What came of it. */
  callResult: lazyCard(async () => (await import('#voice/dial/reports/CallResultCard.tsx')).CallResultCard),
  /** What the callee wants to know meanwhile. */
  callQuestion: lazyCard(
    async () => (await import('#voice/dial/reports/CallQuestionCard.tsx')).CallQuestionCard,
  ),
  /** A step on a phone that the computer operates. */
  phoneStep: lazyCard(async () => (await import('#remote/phone/PhoneStepCard.tsx')).PhoneStepCard),
}
