/*
 * Draws the footer under a message: a span of facts, then the buttons for what can be done with
 * it. The message itself comes in as props, while the chat control, the receipt and the forwarding
 * function are taken from contexts, so they needn't be handed down. A button without a handler
 * isn't drawn. The aiGenerated flag separates replies from people's own messages and decides
 * button size, the notebook button and what copying yields.
 */
import { type MouseEvent, useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import { replyForPeople } from '#markdown/replyForPeople.ts'
import { aiGeneratedFooter, appendAiGeneratedFooter } from '#shared/text/aiLabels.ts'
import { dayBefore } from '#shared/text/changeTimes.ts'
import { placesByName } from '#shared/text/locationBlocks.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { attachmentKindLabel } from '#shared/transcript/attachments/chatFile.ts'
import { readableMessageWithFiles } from '#shared/transcript/readableText.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { copyAndToast } from '#ui/layers/toast.ts'
import { SaveToNotebookButton } from '#ui/texts/SaveToNotebookButton.tsx'
import { useTimeZone, useToday } from '#ui/useToday.ts'
import { Speak } from '#voice/speech/Speak.tsx'
import { ChatCtlContext, ForwardContext, type Forwarded, ReceiptStateContext } from '../contexts.ts'
import { MessageReceipt } from './MessageReceipt.tsx'
import styles from './message.module.css'

interface Props {
  createdAt?: number
  /** What the buttons work on. */
  text: string
  speed?: string
  aiGenerated?: boolean
  onEdit?: () => void
  /** What that does. */
  editLabel?: string
  onQuote?: () => void
  onSaveImage?: () => void
  /** What is sent on to others. */
  forwarded?: Forwarded
  onReport?: () => void
}

/** The line under a message: when it was written and what can be done with it. */
export function MessageMeta({ createdAt, text: written, speed, aiGenerated, forwarded, ...on }: Props) {
  const tr = useTr()
  const { editLabel = tr('编辑并重发') } = on
  const ctl = useContext(ChatCtlContext)
  const receipt = useContext(ReceiptStateContext)
  const forward = useContext(ForwardContext)
  const timeZone = useTimeZone()
  const today = useToday()
  // The blank check, copying, speech and the notebook all use this rewritten text, not the prop.
  const text = placesByName(written)
  const hasText = !isBlank(text)
  // Blank words with an empty picture list end in a length of 0, which counts as nothing to
  // forward.
  const isWorthForwarding = forwarded && (!isBlank(forwarded.text) || forwarded.images?.length)
  const copy = () => {
    // A person's own words are copied without the label that replies get.
    if (!aiGenerated) return void copyAndToast(text)
    // What is copied is pasted for others, and a reply leads to the folders of the computer.
    const words = replyForPeople(readableMessageWithFiles(text, (kind) => tr(attachmentKindLabel(kind))))
    // The label is added last, so the rewriting above doesn't touch it.
    void copyAndToast(appendAiGeneratedFooter(words, tr(aiGeneratedFooter)))
  }
  // Missing facts drop out before joining, so a speed without a time stands alone, with no
  // separator before it.
  const facts = [writtenAt(createdAt, timeZone, today), speed].filter(Boolean).join(' · ')
  // Gives undefined when there is no handler, and React then draws nothing; callers hide a button
  // by passing undefined.
  const button = (icon: IconName, label: string, onPress: (() => void) | undefined) =>
    onPress && <MetaButton icon={icon} label={label} large={!aiGenerated} onPress={onPress} />
  return (
    <footer className={styles.meta} data-own={!aiGenerated || undefined}>
      {(receipt || facts) && (
        <span className={styles.facts}>
          {receipt && <MessageReceipt state={receipt} />} {facts}
        </span>
      )}
      {aiGenerated && ctl && hasText && <SaveToNotebookButton ctl={ctl} text={text} />}
      {button('pencil', editLabel, on.onEdit)}
      {button('quote', tr('引用'), on.onQuote)}
      {hasText && button('copy', tr('复制消息'), copy)}
      {hasText && <Speak text={text} quiet={!aiGenerated} />}
      {button('image', tr('保存为图片'), on.onSaveImage)}
      {button('forward', tr('转发'), isWorthForwarding && forward ? () => forward(forwarded) : undefined)}
      {button('flag', tr('举报'), on.onReport)}
    </footer>
  )
}

interface ButtonProps {
  icon: IconName
  label: string
  large: boolean
  onPress: () => void
}

function MetaButton({ icon, label, large, onPress }: ButtonProps) {
  const press = (event: MouseEvent) => {
    // Elements around the footer don't get this click, so a press here can't also set off their
    // handlers.
    event.stopPropagation()
    onPress()
  }
  return (
    <button type="button" title={label} aria-label={label} onClick={press}>
      <Icon name={icon} size={large ? 20 : 16} full={!large} />
    </button>
  )
}

/** The time of day, behind the date if that isn't today's. */
function writtenAt(at: number | undefined, timeZone: string, today: number) {
  // A missing time becomes NaN, so the one check below covers it as well as numbers out of range.
  // A time of 0 is still valid, since ?? replaces only null and undefined.
  const date = new Date(at ?? Number.NaN)
  if (Number.isNaN(date.getTime())) return ''
  const day = dayBefore(date.getTime(), today)
  // Without the fields in day only hour and minute are written, as naming them turns off the
  // default date. The locale is that of the runtime, but the time zone is the one passed in.
  return date.toLocaleString(undefined, { timeZone, ...day, hour: '2-digit', minute: '2-digit' })
}
