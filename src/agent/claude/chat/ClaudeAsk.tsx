/*
 * Puts the run's pending request before the user and returns the decision through `run.answer`. A
 * request in which `claudeQuestionsOf` finds questions gets the questions sheet, any other the
 * permission sheet. Questions are never allowed, even when answered: the chosen answers travel as
 * the message of a denial.
 */
import { type RefObject, useEffect, useState } from 'react'
import { PermissionSheet } from '#attention/answer/PermissionSheet.tsx'
import { QuestionsSheet } from '#attention/answer/QuestionsSheet.tsx'
import { type ComposerField, writeOn } from '#composer/composerText.ts'
import { useTr } from '#i18n/locale.ts'
import { announce } from '#ui/announce.ts'
import { useBackHandler } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import type { ClaudeRequest, ClaudeRun } from './ClaudeRun.ts'
import { answeredText, claudeQuestionsOf, unansweredText } from './claudeQuestions.ts'

interface Props {
  run: ClaudeRun
  field: RefObject<ComposerField | null>
}

/** What the agent waits for. */
export function ClaudeAsk({ run, field }: Props) {
  const request = useStore(run, ({ request }) => request)
  // The key gives each request its own `Ask`, so that the settling time starts again when one
  // request follows another directly.
  return request && <Ask key={request.requestId} run={run} field={field} request={request} />
}

/** A Back that was meant for what lay there before decides nothing. */
const settlingMs = 500

function Ask({ run, field, request }: Props & { request: ClaudeRequest }) {
  const tr = useTr()
  // Taken once at mounting; later renders, for instance when `isBusy` changes, don't extend the
  // settling time.
  const [since] = useState(() => performance.now())
  const { toolName, description, input, error, isBusy } = request
  const questions = claudeQuestionsOf(request)
  const isQuestion = questions.length > 0
  const title = tr(isQuestion ? 'Claude 想问你' : 'Claude 请求权限')
  useEffect(() => announce(title), [title])

  // The result isn't awaited: the sheets show `error` and `isBusy` as the request in the run's
  // store has them.
  const answer = (allow: boolean, denyMessage?: string) => {
    // Whoever answers by key goes on in the composer.
    if (document.activeElement?.matches('button:focus-visible')) writeOn(field.current)
    void run.answer(allow, denyMessage)
  }
  // Skipped questions are denied with a fixed text, a permission without any.
  const refuse = () => answer(false, isQuestion ? unansweredText : undefined)
  // Back 200 ms after the request appeared does nothing, and from 500 ms on it refuses. Both
  // return true, so an early Back isn't passed off as unhandled.
  useBackHandler(() => {
    if (performance.now() - since >= settlingMs) refuse()
    return true
  })
  if (isQuestion) {
    return (
      <QuestionsSheet
        title={title}
        questions={questions}
        error={error}
        busy={isBusy}
        onAnswer={(chosen) => answer(false, answeredText(questions, chosen))}
        onSkip={refuse}
      />
    )
  }
  return (
    <PermissionSheet
      id={request.requestId}
      request={{
        title,
        description: [toolName || tr('工具操作'), description].filter(Boolean).join(' · '),
        command: JSON.stringify(input, null, 2),
      }}
      onlyOnce
      allowText={tr('允许')}
      error={error}
      busy={isBusy}
      onDecide={({ behavior }) => answer(behavior === 'allow')}
    />
  )
}
