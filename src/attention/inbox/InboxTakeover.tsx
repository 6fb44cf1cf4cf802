/*
 * Connects the takeover card to the inbox store for the opened request. The card's commands go to
 * the request's host through `store.takeover`, while reporting the takeover as handled is an
 * ordinary answer with the choice `handled`. Completion only has the request read again, and an
 * answer that failed shows its error among the instructions.
 */
import { useTr } from '#i18n/locale.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import { useStore } from '#ui/useStore.ts'
import { BrowserPromptSummary } from '../takeover/BrowserPromptSummary.tsx'
import { BrowserTakeoverCard } from '../takeover/BrowserTakeoverCard.tsx'
import type { AttentionInboxStore, OpenedRequest } from './AttentionInboxStore.ts'
import { hostDisplayLabel } from './itemTexts.ts'

interface Props {
  store: AttentionInboxStore
  opened: OpenedRequest
}

/** A browser that an assistant wants the user to take over, in place of the sheet. */
export function InboxTakeover({ store, opened }: Props) {
  const tr = useTr()
  const hosts = useStore(store, ({ hosts }) => hosts)
  const { host, item, question, answerError, isSending } = opened
  // Follows the hooks, which have to run in the same order on each render. It also narrows the
  // types, so that `item` and the takeover exist below.
  if (!item || !question?.browserTakeover) return null
  return (
    <BrowserTakeoverCard
      host={host}
      hostLabel={hostDisplayLabel(host, hosts, tr)}
      isOnline={hosts.some(({ id, online }) => id === host && online)}
      request={question.browserTakeover}
      command={(method, params) => store.takeover(host, method, params)}
      instructions={
        <>
          <BrowserPromptSummary request={question} showTitle={false} />
          {answerError && <Notice tone="danger">{answerError}</Notice>}
        </>
      }
      submitting={isSending}
      onCompleted={store.readAgain}
      onHandled={() => void store.answer(item, { answer: { selected: ['handled'] } })}
      onBack={store.showList}
    />
  )
}
