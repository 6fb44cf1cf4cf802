/*
 * A sheet for writing a message of code or Markdown and sending it as JSON. Its fields live in the
 * shared forms store, so each change is kept at once and survives closing the sheet; a successful
 * sending drops them. The language decides whether the wording speaks of code or of Markdown.
 * focusOnce stands outside the component so that its identity doesn't change: as an inline ref it
 * would take the focus back on later renders.
 */
import { useState } from 'react'
import { writeOn } from '#composer/composerText.ts'
import { useTr } from '#i18n/locale.ts'
import { isMarkdownFormat } from '#shared/im/codeMessages.ts'
import { newChatWith } from '#shared/im/conversationIds.ts'
import { textOf } from '#shared/records.ts'
import { countCodePoints, firstCodePoints } from '#shared/text/codePoints.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv, useConversation, useVisit } from '../ChatContext.ts'
import { directPeer } from '../chatKind.ts'
import styles from './CodeSheet.module.css'

/**
 * Both limits count code points. Too much code blocks sending and is never cut, whereas a language
 * that is too long is shortened on sending.
 */
const longestCode = 20_000
const longestLanguage = 24

interface Props {
  /** With which it begins. */
  language: string
  onClose: Close
}

/** Writes a message of code or Markdown. What is half written is there again the next time. */
export function CodeSheet({ language, onClose }: Props) {
  const tr = useTr()
  const { forms, sending } = useIm().messaging
  const visit = useVisit()
  const conv = useConv()
  // Needed for the name of the form only; the message itself goes to visit.conv.
  const peer = useConversation((row) => directPeer(conv, row))
  /** The first message gives a new chat its id: by the person it is found before and after. */
  const [form] = useState(`${language || 'code'} ${peer ? newChatWith(peer) : conv}`)
  const kept = useStore(forms, () => forms.get(form))
  // Kept fields win over the language that the sheet was opened with, which counts just as long as
  // nothing has been kept.
  const [code, lang] = kept ? [textOf(kept.code), textOf(kept.lang)] : ['', language]
  const [isSending, setIsSending] = useState(false)
  // The field that changed overrides the current pair, so both are stored together and editing one
  // doesn't lose the other.
  const change = (fields: { code?: string; lang?: string }) => forms.keep(form, { code, lang, ...fields })
  const isMarkdown = isMarkdownFormat(lang)
  // An emoji such as 😀 counts as 1 here, though its string length is 2.
  const length = countCodePoints(code)
  const isTooLong = length > longestCode
  const send = async () => {
    // Makes both fields read-only and keeps the sheet from closing until the answer is there, so
    // the text can't change under a message on its way.
    setIsSending(true)
    // ' python ' is sent as "lang":"python". A blank language becomes an empty string, which
    // spreads to nothing, so the body then has no lang at all.
    const named = firstCodePoints(lang.trim(), longestLanguage)
    const body = JSON.stringify({ ...(named && { lang: named }), code })
    const isSent = await sending.sendChatMessage(visit.conv, { type: 'code', body })
    setIsSending(false)
    // After a failure the sheet stays open with the form still kept, ready for another try.
    if (!isSent) return
    forms.drop(form, { code })
    onClose()
  }
  return (
    <Sheet
      title={tr(isMarkdown ? '发送 Markdown' : '发送代码块')}
      close={onClose}
      mayClose={() => !isSending}
      tall
      actions={
        <Button kind="primary" disabled={isSending || isTooLong || !code.trim()} onClick={() => void send()}>
          {tr('发送')}
        </Button>
      }
    >
      <div className={styles.form}>
        <input
          className={styles.language}
          value={lang}
          readOnly={isSending}
          aria-label={tr('语言(可选,如 python)')}
          placeholder={tr('语言(可选,如 python)')}
          autoCapitalize="off"
          spellCheck={false}
          onChange={(event) => change({ lang: event.target.value })}
        />
        <textarea
          ref={focusOnce}
          className={styles.code}
          value={code}
          readOnly={isSending}
          aria-label={tr(isMarkdown ? '粘贴或输入 Markdown…(表格、列表、加粗都能渲染)' : '粘贴或输入代码…')}
          placeholder={tr(isMarkdown ? '粘贴或输入 Markdown…(表格、列表、加粗都能渲染)' : '粘贴或输入代码…')}
          autoCapitalize="off"
          spellCheck={false}
          onChange={(event) => change({ code: event.target.value })}
        />
        <p className={styles.count} data-over={isTooLong || undefined}>
          {length}/{longestCode}
        </p>
      </div>
    </Sheet>
  )
}

/** After the sheet has taken the focus. */
const focusOnce = (field: HTMLTextAreaElement | null) => queueMicrotask(() => writeOn(field))
