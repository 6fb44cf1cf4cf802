/*
 * Shows the question of an agent and sends back one answer: allow or refuse for a permission,
 * otherwise a choice, several choices, a typed text or choices with a text. What is chosen and
 * typed lives in answerDrafts under draftId, not in the component, and so does the mark that an
 * answer is on its way. The answers all pass through submit, which sets that mark, asks for
 * consent where needed, and either drops the draft or takes the mark back. Only the error text
 * belongs to the card alone.
 */
import { useState } from 'react'
import { useComposition } from '#composer/useComposition.ts'
import { useTr } from '#i18n/locale.ts'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import type { Translate } from '#shared/text/translate.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './AgentAskPrompt.module.css'
import { type AgentAnswer, type AgentAsk, choicesAnswer } from './agentAnswer.ts'
import { type AnswerDraft, answerDrafts } from './answerDrafts.ts'

interface Props {
  ask: AgentAsk
  /** Under this id the half-written answer is kept. */
  draftId: string
  /** Somebody else was faster: what was typed can still be taken elsewhere, but not be sent. */
  isOver?: boolean
  /** Fails with a text for the user. */
  onAnswer: (answer: AgentAnswer) => Promise<void>
}

/**
 * Stands in while no draft is stored, and must not be changed, since all cards without a draft
 * share it.
 */
const blank: AnswerDraft = { selected: [], typed: '' }

/** Answers what a colleague wants to know. What is half written outlives the card and the page. */
export function AgentAskPrompt({ ask, draftId, isOver, onAnswer }: Props) {
  const tr = useTr()
  const composition = useComposition()
  const [error, setError] = useState('')
  const { kind, multi, options } = ask
  const draft = useStore(answerDrafts, ({ drafts }) => drafts.get(draftId)) ?? blank
  const { isOnItsWay: isSending, typed } = draft
  // The choices may be others by now.
  const selected = draft.selected.filter((option) => options.includes(option))
  const text = typed.trim()

  const submit = async (answer: AgentAnswer) => {
    // The mark comes from the store, so a second card with the same draft is locked as well.
    if (isSending) return
    // Set before the first await, so that the controls are locked while the consent is still being
    // asked for.
    answerDrafts.keep(draftId, { ...draft, isOnItsWay: true })
    setError('')
    // Reads the draft anew instead of using the one from the rendering. If it has been dropped
    // meanwhile, writing the old one back would revive it.
    const takeBack = () => {
      // Another window may have answered meanwhile.
      const left = answerDrafts.get(draftId)
      if (left) answerDrafts.keep(draftId, { ...left, isOnItsWay: false })
    }
    // Only answers with words or choices need the consent; a permission is decided without it. A
    // refused consent unlocks the draft and shows no error.
    if ('answer' in answer && !(await ensureAiConsent())) return takeBack()
    try {
      // The draft is dropped only after the answer has gone through. If onAnswer fails, choices
      // and text are still there for another try.
      await onAnswer(answer)
      answerDrafts.drop(draftId)
    } catch (failure) {
      takeBack()
      setError((failure instanceof Error && failure.message) || tr('提交失败，请重试'))
    }
  }
  // A permission shows neither the options nor the reply field, only the two buttons.
  if (kind === 'permission')
    return (
      <div ref={ignoreEarlyTaps}>
        <Decision disabled={isSending} onDecide={(allow) => void submit({ allow })} />
        <Failure text={error} />
      </div>
    )

  const choose = (option: string) => {
    // With a single choice the tap is the answer. Text that was typed does not go with it.
    if (!multi) return void submit({ answer: option })
    // Taking the option out first tells whether it was chosen. With A and B chosen, a tap on A
    // leaves B, one fewer, so A is off; a tap on C leaves both, so C is added at the end.
    const others = selected.filter((other) => other !== option)
    answerDrafts.keep(draftId, {
      typed,
      selected: others.length < selected.length ? others : [...others, option],
    })
  }
  // Choices alone are enough only where several are allowed; otherwise there must be text, and
  // blanks don't count.
  const canSend = !isOver && (text !== '' || (multi && selected.length > 0))
  const send = () => {
    // Enter comes here too, past the disabled button, so the condition has to be tested here as
    // well.
    if (canSend) void submit(multi ? choicesAnswer(selected, text) : { answer: text })
  }
  return (
    <div ref={ignoreEarlyTaps} className={styles.prompt}>
      {options.map((option) => (
        <button
          key={option}
          type="button"
          className={styles.option}
          data-once={!multi || undefined}
          disabled={isSending}
          aria-pressed={multi ? selected.includes(option) : undefined}
          onClick={() => choose(option)}
        >
          {option}
          {multi && selected.includes(option) && <Icon name="check" size={16} />}
        </button>
      ))}
      <div className={styles.reply}>
        <TextField
          label={tr('回复')}
          labelHidden
          placeholder={isOver ? undefined : tr(multi ? '还可以补一句…' : '或者直接回她一句…')}
          value={typed}
          readOnly={isSending}
          after={isOver && <ClearButton onClear={() => answerDrafts.drop(draftId)} />}
          enterKeyHint="send"
          onChange={(typed) => answerDrafts.keep(draftId, { ...draft, typed })}
          onKeyDown={(event) => {
            // While an input method is composing, Enter accepts the word being written and must
            // not send the answer.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing || composition.takes(event)) return
            event.preventDefault()
            send()
          }}
          {...composition.handlers}
        />
        {!isOver && (
          <Button disabled={isSending || !canSend} onClick={send}>
            {isSending ? tr('提交中…') : sendLabel(multi, selected.length, tr)}
          </Button>
        )}
      </div>
      {!isOver && <Failure text={error} />}
    </div>
  )
}

/** It comes to lie where an answer is sent. */
function ClearButton({ onClear }: { onClear: () => void }) {
  const tr = useTr()
  // It has a ref of its own because it can turn up in a card that has long been there: a tap meant
  // for sending would throw the draft away.
  return <IconButton ref={ignoreEarlyTaps} icon="close" size={16} label={tr('清除')} onClick={onClear} />
}

/**
 * With two choices the button reads 提交（2）; with none the brackets are left out.
 */
const sendLabel = (multi: boolean, count: number, tr: Translate) =>
  multi ? `${tr('提交')}${count > 0 ? `（${count}）` : ''}` : tr('回复')

/**
 * An empty text is returned as it is, and React draws nothing for it.
 */
const Failure = ({ text }: { text: string }) =>
  text && (
    <p role="alert" className={styles.error}>
      {text}
    </p>
  )

interface DecisionProps {
  disabled?: boolean
  onDecide: (allow: boolean) => void
}

/**
 * Keeps no state: it reports true or false, and the caller locks both buttons while that is on its
 * way.
 */
export function Decision({ disabled, onDecide }: DecisionProps) {
  const tr = useTr()
  return (
    <div className={styles.decision}>
      <Button disabled={disabled} onClick={() => onDecide(false)}>
        {tr('拒绝')}
      </Button>
      <Button kind="primary" disabled={disabled} onClick={() => onDecide(true)}>
        {tr('同意')}
      </Button>
    </div>
  )
}
