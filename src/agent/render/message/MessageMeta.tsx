import { type MouseEvent, useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import { aiGeneratedFooter, appendAiGeneratedFooter } from '#shared/text/aiLabels.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { IconName } from '#ui/iconPaths.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { SaveToNotebookButton } from '#ui/SaveToNotebookButton.tsx'
import { copyAndToast } from '#ui/toast.ts'
import { ChatCtlContext, ReceiptStateContext } from '../contexts.ts'
import { MessageReceipt } from './MessageReceipt.tsx'
import styles from './message.module.css'

interface Props {
  createdAt?: number
  /** What the buttons work on. */
  text: string
  speed?: string
  aiGenerated?: boolean
  onEdit?: () => void
  onQuote?: () => void
  onForward?: () => void
}

/** The line under a message: when it was written and what can be done with it. */
export function MessageMeta({ createdAt, text, speed, aiGenerated, onEdit, onQuote, onForward }: Props) {
  const tr = useTr()
  const ctl = useContext(ChatCtlContext)
  const receipt = useContext(ReceiptStateContext)
  const hasText = !isBlank(text)
  const copied = aiGenerated ? appendAiGeneratedFooter(text, tr(aiGeneratedFooter)) : text
  const facts = [clockOf(createdAt), speed].filter(Boolean).join(' · ')
  return (
    <footer className={styles.meta} data-own={!aiGenerated || undefined}>
      {(receipt || facts) && (
        <span className={styles.facts}>
          {receipt && <MessageReceipt state={receipt} />} {facts}
        </span>
      )}
      {aiGenerated && ctl && hasText && <SaveToNotebookButton ctl={ctl} text={text} />}
      {onEdit && <Action isOwn={!aiGenerated} icon="pencil" label={tr('编辑并重发')} onPress={onEdit} />}
      {onQuote && <Action isOwn={!aiGenerated} icon="quote" label={tr('引用')} onPress={onQuote} />}
      {hasText && (
        <Action
          isOwn={!aiGenerated}
          icon="copy"
          label={tr('复制消息')}
          onPress={() => void copyAndToast(copied)}
        />
      )}
      {onForward && <Action isOwn={!aiGenerated} icon="forward" label={tr('转发')} onPress={onForward} />}
    </footer>
  )
}

interface ActionProps {
  icon: IconName
  label: string
  isOwn: boolean
  onPress: () => void
}

function Action({ icon, label, isOwn, onPress }: ActionProps) {
  const press = (event: MouseEvent) => {
    event.stopPropagation()
    onPress()
  }
  return <IconButton icon={icon} size={isOwn ? 14 : 16} tone="faint" label={label} onClick={press} />
}

function clockOf(at: number | undefined) {
  const date = new Date(at ?? Number.NaN)
  return Number.isNaN(date.getTime())
    ? ''
    : date.toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' })
}
