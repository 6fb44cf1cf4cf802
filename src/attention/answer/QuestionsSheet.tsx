/*
 * Draws several questions on one sheet and sends their answers together. The choices are held in
 * component state, one list for each question in the same order, as the places of the options
 * written as strings. choose replaces one of these lists, and labels turns the places back into
 * words when the answer is sent. Answering needs a choice for each question, while skipping needs
 * none.
 */
import { useId, useState } from 'react'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import { QuestionOptions } from './QuestionOptions.tsx'
import own from './QuestionsSheet.module.css'
import styles from './request.module.css'

export interface AskedQuestion {
  question: string
  /** What it is about, in a word or two. */
  header?: string
  multiSelect: boolean
  /**
   * The options have no value of their own, so their place serves as one; two options with the
   * same label stay apart that way.
   */
  options: readonly { label: string; description?: string }[]
}

interface Props {
  title: string
  questions: readonly AskedQuestion[]
  /** Why the last answer didn't arrive. */
  error?: string
  busy?: boolean
  /** Gets the chosen labels of each question. */
  onAnswer: (chosen: readonly (readonly string[])[]) => void
  onSkip: () => void
}

/** Several questions that are answered together. */
export function QuestionsSheet({ title, questions, error, busy, onAnswer, onSkip }: Props) {
  const tr = useTr()
  const id = useId()
  /** The places of the chosen options, for each question. */
  const [chosen, setChosen] = useState<readonly (readonly string[])[]>(() => questions.map(() => []))
  // Both kinds of question are drawn as multiple, because a tap here sends nothing and can be
  // taken back. Whether only one may stay chosen is settled here.
  const choose = (at: number, place: string) => {
    // The lists are made once, at mount, so there is one for each index only as long as the number
    // and order of the questions don't change.
    const selected = chosen[at]!
    // A single choice starts from nothing, so the new place replaces the old. With "0" chosen, a
    // tap on "2" gives "0", "2" where several are allowed and just "2" otherwise. A second tap on
    // "2" removes it in both cases, which leaves the single question unanswered and the answer
    // button disabled.
    const others = questions[at]!.multiSelect ? selected.filter((other) => other !== place) : []
    const next = selected.includes(place) ? others : [...others, place]
    setChosen(chosen.map((one, index) => (index === at ? next : one)))
  }
  // Walks through the options rather than the chosen places, so labels come in the order offered,
  // not in the order tapped: places "2", "0" of A, B, C give A, C.
  const labels = () =>
    questions.map(({ options }, at) =>
      options.flatMap(({ label }, place) => (chosen[at]!.includes(String(place)) ? [label] : [])),
    )
  return (
    <section ref={ignoreEarlyTaps} className={styles.request} aria-labelledby={id}>
      <div className={styles.content}>
        <h2 id={id} className={styles.title}>
          {title}
        </h2>
        {questions.map(({ question, header, multiSelect, options }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the questions stay as they are
          <fieldset key={at} className={own.question}>
            <legend className={own.words}>
              {header && <span className={own.header}>{header}</span>}
              {question}
            </legend>
            <QuestionOptions
              multiple
              hint={multiSelect ? tr('可多选') : ''}
              options={options.map((option, place) => ({ ...option, value: String(place) }))}
              selected={chosen[at]!}
              busy={busy}
              onChoose={(place) => choose(at, place)}
            />
          </fieldset>
        ))}
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {tr(error)}
        </p>
      )}
      <div ref={keepFree} className={styles.choices}>
        <Button disabled={busy} onMouseDown={preventButtonFocusSteal} onClick={onSkip}>
          {tr('跳过')}
        </Button>
        <Button
          kind="primary"
          busy={busy}
          disabled={chosen.some((selected) => selected.length === 0)}
          onMouseDown={preventButtonFocusSteal}
          onClick={() => onAnswer(labels())}
        >
          {tr('回答')}
        </Button>
      </div>
    </section>
  )
}
