/*
 * Draws the task cards of AI colleagues between the messages of a group and wires their buttons to
 * the conversation's task store. AgentTaskCards maps a list to rows, keyed by task id or, without
 * one, by name and position. A row pairs a pressable face with ActingTaskCard, which can also
 * stand alone where the colleague is already named. Both find their conversation through the chat
 * context, so they must be rendered inside it.
 */
import { writeOn } from '#composer/composerText.ts'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { AgentAvatar, useColleagueAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { counted } from '#shared/text/translate.ts'
import { useTapLongPress } from '#ui/gestures/useLongPress.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useStore } from '#ui/useStore.ts'
import type { AgentTaskStatus } from '../../data/live/tasks/agentTask.ts'
import { useIm } from '../../Im.ts'
import { AgentBadge } from '../AgentBadge.tsx'
import { useConv, useVisit } from '../ChatContext.ts'
import { mention } from '../rows/appendToDraft.ts'
import { AgentStatusCard } from './AgentStatusCard.tsx'
import styles from './AgentTaskCard.module.css'

const faceSize = 36

/** Tasks of AI colleagues among the messages of a group. */
export const AgentTaskCards = ({ tasks = [] }: { tasks?: readonly AgentTaskStatus[] }) =>
  tasks.map((task, index) => <AgentTaskCard key={task.taskId ?? `${task.name} ${index}`} task={task} />)

/** One task, told by the colleague that works on it. */
export function AgentTaskCard({ task }: { task: AgentTaskStatus }) {
  const tr = useTr()
  const { colleagueId, isBot, name } = task
  // A bot is known by its flag or by the "bot:" prefix of its id; either is enough, so a task
  // without an id can still get the bot tag.
  return (
    <div className={styles.row}>
      <Face task={task} />
      <div className={styles.body}>
        <span className={styles.who}>
          <span>{name}</span>
          {isBot || colleagueId?.startsWith('bot:') ? <Tag tone="ai">{tr('机器人')}</Tag> : <AgentBadge />}
        </span>
        <ActingTaskCard task={task} />
      </div>
    </div>
  )
}

/** The card with all that the user can do about the task. */
export function ActingTaskCard({ task }: { task: AgentTaskStatus }) {
  const { ctl, messaging } = useIm()
  const { distinctNameOf } = useContactNameResolver(ctl)
  const tasks = messaging.tasks.of(useConv())
  const fetchedAt = useStore(tasks, ({ fetchedAt }) => fetchedAt)
  // Answer and cancel go straight to the store as bare functions, so they have to work without
  // their object as "this". Only approval is wrapped, for the consent step.
  return (
    <AgentStatusCard
      task={task}
      fetchedAt={fetchedAt}
      me={messaging.signIn.me}
      nameOf={distinctNameOf}
      onApproval={async (taskId, allow) => {
        // Refusing is sent at once; only allowing asks for AI consent first. If consent isn't
        // given, nothing is sent and the approval isn't decided here.
        if (!allow || (await ensureAiConsent())) await tasks.approve(taskId, allow)
      }}
      onAnswer={tasks.answer}
      onCancel={tasks.cancel}
    />
  )
}

/** Opens the colleague; a long press mentions it. */
function Face({ task: { colleagueId, name } }: { task: AgentTaskStatus }) {
  const visit = useVisit()
  const { groups } = useIm().messaging
  const agents = useStore(groups.of(useConv()), ({ info }) => info?.agents)
  // With an id only the id counts, so a namesake is never taken for the colleague. The name is
  // compared only when the task has no id.
  const agent = agents?.find((one) => (colleagueId ? one.colleagueId === colleagueId : one.name === name))
  // A task without an id borrows that of the group's agent of the same name. If there is none
  // either, id stays undefined and a tap does nothing, while a long press still mentions the name.
  const id = colleagueId ?? agent?.colleagueId
  const avatar = useColleagueAvatar(id)
  const press = useTapLongPress({
    tap: () => id && visit.layers.show({ kind: 'colleague', colleagueId: id }),
    long: () => mention(visit, name),
    afterLong: () => writeOn(visit.field.current),
  })
  return (
    <button type="button" className={styles.face} aria-label={name} {...press}>
      <AgentAvatar name={name} avatar={agent?.avatar || avatar} size={faceSize} />
    </button>
  )
}

/** Leads to tasks whose messages aren't loaded yet. */
export function EarlierTasksButton({ count }: { count: number }) {
  const tr = useTr()
  const { loadEarlierMessages } = useVisit()
  // Has to stay below the hooks, which must run in the same order whether or not there is
  // something to load.
  if (count === 0) return null
  return (
    <div className={styles.earlier}>
      <Button size="small" onClick={() => void loadEarlierMessages()}>
        {counted(count, tr('张任务卡在更早的消息里 · 点击加载'))}
      </Button>
    </div>
  )
}
