/*
 * Draws one message as a question bubble, an answer or a failure. The role decides first, then the
 * error mark. A user's text appears as plain text, while an answer goes through GroupMarkdown
 * below the list of actions it carried out. Failures offer one way on at most, a look at the tasks
 * or a retry, and hand the whole message back so that the thread can find it by id.
 */
import { isBlank } from '#shared/text/whitespace.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { useTimeZone, useToday } from '#ui/useToday.ts'
import type { FileClient } from '../files/FileClient.ts'
import type { AssistantAction } from '../records/assistant.ts'
import { GroupMarkdown } from '../texts/GroupMarkdown.tsx'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import { AssistantMascot } from './AssistantMascot.tsx'
import { AssistantMessageImage } from './AssistantMessageImage.tsx'
import { assistantTimeText } from './assistantTimeText.ts'
import styles from './Conversation.module.css'
import type { AssistantMessage } from './messages.ts'

interface Props {
  message: AssistantMessage
  files: FileClient
  isBusy: boolean
  onRetry: (failure: AssistantMessage) => void
  onTasks: (failure: AssistantMessage) => void
}

/**
 * The rest object holds isBusy, onRetry and onTasks, which only Failure needs, so a prop added to
 * Props ends up there unless it is taken out here.
 */
export function MessageRow({ message, files, ...failure }: Props) {
  // Images default to an empty list because their length is read; actions stay undefined when
  // there are none, which leaves the list out.
  const { actions, at, error, images = [], role, text } = message
  const timeZone = useTimeZone()
  const today = useToday()
  // Built once because both the question and the answer end with it.
  const time = <time className={styles.time}>{assistantTimeText(at, timeZone, today)}</time>
  // A question may consist of pictures alone; its blank text then gets no paragraph.
  if (role === 'user')
    return (
      <div className={styles.question}>
        <div className={styles.bubble}>
          {images.length > 0 && (
            <div className={styles.images} data-single={images.length === 1 || undefined}>
              {images.map((image) => (
                <AssistantMessageImage key={image.fileId} image={image} files={files} />
              ))}
            </div>
          )}
          {!isBlank(text) && <p>{text}</p>}
        </div>
        {time}
      </div>
    )
  return (
    <div className={styles.answer}>
      <AssistantMascot mood={error ? 'idle' : 'happy'} size={24} />
      <div>
        {error ? (
          <Failure message={message} {...failure} />
        ) : (
          <>
            {actions && <Actions actions={actions} />}
            <GroupMarkdown text={text} />
          </>
        )}
        {time}
      </div>
    </div>
  )
}

/**
 * While mayBeDone is set there is no retry button, and the thread's retry refuses such a message
 * as well, since sending it again could do the same work twice. Once the tasks were opened from
 * here, the mark is gone and the retry appears.
 */
function Failure({ message, isBusy, onRetry, onTasks }: Omit<Props, 'files'>) {
  const tr = useWorkbenchTr()
  // Starting a retry removes retryQuestion and retryImages from the message, so the button
  // vanishes and the error text stays. A question of pictures alone has an empty retryQuestion,
  // which is why retryImages is enough for the button.
  const { mayBeDone, retryImages, retryQuestion, text } = message
  return (
    <>
      <p className={styles.failure}>{text}</p>
      {mayBeDone ? (
        <>
          <p className={styles.failure}>{tr('你要办的事可能已经办了，请先看看任务。')}</p>
          <Button size="small" onClick={() => onTasks(message)}>
            {tr('查看任务')}
          </Button>
        </>
      ) : (
        (retryQuestion || retryImages) && (
          <Button size="small" disabled={isBusy} onClick={() => onRetry(message)}>
            {tr('重试')}
          </Button>
        )
      )}
    </>
  )
}

/**
 * Failed actions stay in the list with a warning icon, so a partly done request shows what did not
 * work. A label with a detail reads as both joined by a dot, and the tooltip then holds the detail
 * alone.
 */
function Actions({ actions }: { actions: readonly AssistantAction[] }) {
  const tr = useWorkbenchTr()
  return (
    <ul className={styles.actions} aria-label={tr('已执行的工作台操作')}>
      {actions.map(({ detail, label, ok, tool }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same may have been done twice
        <li key={`${at} ${tool}`} data-failed={!ok || undefined} title={detail ?? label}>
          <Icon name={ok ? 'check' : 'warn'} size={16} full />
          <span>{detail ? `${label} · ${detail}` : label}</span>
        </li>
      ))}
    </ul>
  )
}
