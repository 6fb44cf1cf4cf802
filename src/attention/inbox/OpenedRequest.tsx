/*
 * Shows one opened request: where it comes from, a way to its conversation, and the form that fits
 * its kind. `OpenedRequest` handles reading, with a skeleton, an error to retry or the content,
 * and `AttentionRequestView` picks the form once the item is read. The forms send through
 * `store.answer` with the item they were drawn from, and the outcome returns as `answerError`,
 * `isSending` or a changed `opened`. A request that has neither a permission nor a question left
 * is shown as ended.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { AttentionItem } from '#shared/hosts/attentionItems.ts'
import { announce } from '#ui/announce.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { Folded } from '../answer/Folded.tsx'
import { OutboundCallConfirm } from '../answer/OutboundCallConfirm.tsx'
import { PermissionSheet } from '../answer/PermissionSheet.tsx'
import { UnsentAnswer } from '../answer/UnsentAnswer.tsx'
import { PrivateRequest } from '../takeover/PrivateRequest.tsx'
import type { AttentionInboxStore, OpenedRequest as Opened } from './AttentionInboxStore.ts'
import styles from './Inbox.module.css'
import { InboxQuestion } from './InboxQuestion.tsx'
import { attentionSessionLabel, itemSource } from './itemTexts.ts'

interface Props {
  store: AttentionInboxStore
  opened: Opened
}

/** One request, to be answered here or in its conversation. */
export function OpenedRequest({ store, opened }: Props) {
  const tr = useTr()
  const { hosts, isClearing, outcome } = useStore(store)
  const { host, item, isRead, readError, conversationError, isOpeningConversation } = opened
  // Retries are wanted only while nothing has been read and an error stands; a request already on
  // screen stays without them.
  useRetries(!isRead && readError !== undefined, store.readUnasked)
  // A host that is missing from the list counts as offline too, which disables clearing below.
  const isOnline = hosts.some(({ id, online }) => id === host && online)
  return (
    <>
      <button type="button" className={styles.back} onClick={store.showList}>
        <Icon name="chevronLeft" size={16} />
        {tr('返回列表')}
      </button>
      {item && (
        <div className={styles.conversation}>
          <span className={styles.lines}>
            <span className={styles.name}>{attentionSessionLabel(item, tr)}</span>
            <span className={styles.source}>{itemSource(host, item, hosts, tr)}</span>
          </span>
          <Button
            kind="text"
            disabled={!item.sessionId || isOpeningConversation}
            onClick={() => void store.showConversation()}
          >
            {tr(isOpeningConversation ? '打开中…' : '打开原会话')}
          </Button>
        </div>
      )}
      {conversationError && <Notice tone="danger">{conversationError}</Notice>}
      {isRead && item ? (
        <AttentionRequestView store={store} opened={opened} item={item} />
      ) : readError ? (
        <ErrorState scene="message" message={readError} retry={tr('重新读取')} onRetry={store.readAgain} />
      ) : (
        <div role="status" aria-label={tr('正在读取当前请求…')}>
          <ConversationSkeleton transcript />
        </div>
      )}
      {item?.state === 'interrupted' && (
        <div ref={ignoreEarlyTaps} className={styles.clearOne}>
          {outcome && <Notice tone={outcome.hasFailed ? 'danger' : 'info'}>{outcome.text}</Notice>}
          <Button
            wide
            size="tall"
            disabled={isClearing || !isOnline}
            onClick={() => void store.clear([{ host, item }])}
          >
            {tr('清除通知')}
          </Button>
          {!isOnline && <p className={styles.reason}>{tr('原电脑离线，连接后可清除通知。')}</p>}
        </div>
      )}
      <Folded ruled label={tr('会话标识')}>
        <p className={styles.session}>{item?.sessionId ?? tr('正在确认…')}</p>
      </Folded>
    </>
  )
}

/**
 * The order of the cases matters. A permission comes first; then the special questions, an
 * outbound call and a secret, must be caught before the general form, which would otherwise draw
 * them as plain questions.
 */
function AttentionRequestView({ store, opened, item }: Props & { item: AttentionItem }) {
  const tr = useTr()
  const { permission, question, answerError, isAnswerLost, isSending } = opened
  // `||` lets an empty title fall back to the tool's name. The result is undefined once the
  // request has ended.
  const asked = permission ? permission.title || permission.toolName : question?.question
  // Whoever doesn't see it is still at the row of the list.
  useEffect(() => {
    // Runs again only when the words change, so a new revision with the same text isn't announced
    // twice.
    if (asked) announce(asked)
  }, [asked])
  // Only `behavior` is taken from the decision; the scope is fixed to `once`, so nothing granted
  // here reaches beyond this request. The revision in the id makes a changed request a different
  // one to the sheet.
  if (permission) {
    return (
      <div className={styles.form}>
        <PermissionSheet
          // Answered as it was drawn.
          id={`${item.id} ${item.revision}`}
          onlyOnce
          busy={isSending}
          request={permission}
          error={answerError}
          onDecide={({ behavior }) => void store.answer(item, { decision: { behavior, scope: 'once' } })}
        />
      </div>
    )
  }
  // The key remounts the form for a new revision, so what was entered for the old call isn't
  // confirmed for the new one. The promise is returned, which lets the form learn whether its
  // answer counted.
  if (question?.outboundCall) {
    return (
      <div className={styles.form}>
        <OutboundCallConfirm
          key={item.revision}
          questionId={item.id}
          confirm={question.outboundCall}
          busy={isSending}
          error={answerError}
          onAnswer={(answer) => store.answer(item, { answer })}
        />
      </div>
    )
  }
  // Remounted per revision as well, so an entry made for one revision isn't carried into the next.
  if (question?.secret) {
    return (
      <PrivateRequest
        key={item.revision}
        busy={isSending}
        request={question}
        error={answerError}
        onAnswer={(answer) => void store.answer(item, { answer })}
      />
    )
  }
  // Needs no key: the draft is held outside the component under the item's id and is meant to
  // survive a revision. `InboxQuestion` needs the returned promise, since it drops the draft only
  // on true.
  if (question) {
    return (
      <InboxQuestion
        id={item.id}
        revision={item.revision}
        request={question}
        busy={isSending}
        error={answerError}
        onAnswer={(answer) => store.answer(item, { answer })}
      />
    )
  }
  // What was not sent is offered again by this rule: interrupted shows it even if the answer got
  // lost, since that task took none; resolved with a lost answer hides it; resolved without one
  // shows it. While sending, it stays hidden.
  const isInterrupted = item.state === 'interrupted'
  // A request that was answered after all has most likely taken the answer from here.
  const isUnsent = !isSending && (isInterrupted || !isAnswerLost)
  return (
    <div className={styles.ended}>
      {answerError && <Notice tone="danger">{answerError}</Notice>}
      <p ref={tellNews}>
        {tr(
          isInterrupted
            ? '原任务已停止。你可以打开原会话查看，或清除这条通知。'
            : '这条请求已经结束，各端无需再回答。',
        )}
      </p>
      {isInterrupted && (
        <p className={styles.reason}>{tr('清除只移除通知，不删除会话，也不会重新运行任务。')}</p>
      )}
      {isUnsent && <UnsentAnswer id={item.id} />}
    </div>
  )
}
