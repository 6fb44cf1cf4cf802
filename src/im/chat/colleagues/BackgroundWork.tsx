/*
 * Shows what AI colleagues do in the background of a group: a strip of badges, and a dialog with
 * the task cards of one colleague. Strip and dialog both derive their groups from the
 * conversation's live task list through useGroups, so they change along with the tasks. A badge
 * passes only the colleague's id to the layer it opens, and the dialog looks the work up again by
 * that id.
 */
import { useTr } from '#i18n/locale.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import type { Translate } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { type BackgroundWorkGroup, buildBackgroundWorkGroups } from '../../data/live/tasks/backgroundWork.ts'
import { useIm } from '../../Im.ts'
import { useConv, useVisit } from '../ChatContext.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import { ActingTaskCard } from './AgentTaskCard.tsx'
import styles from './strips.module.css'

/**
 * A count of zero drops out together with its separator: background 2 and children 0 give "后台 2",
 * while 2 and 3 give "后台 2 · 子代理 3".
 */
const backgroundWorkText = ({ background, children }: BackgroundWorkGroup, tr: Translate) =>
  [background > 0 && `${tr('后台')} ${background}`, children > 0 && `${tr('子代理')} ${children}`]
    .filter(Boolean)
    .join(' · ')

function useGroups() {
  const conv = useConv()
  const { tasks } = useStore(useIm().messaging.tasks.of(conv))
  // Outside a group chat the groups are empty, so the strip disappears and the dialog says that
  // there is no work. The tasks are returned all the same, as the dialog can take a name from
  // them.
  return { tasks, groups: isGroupChat(conv) ? buildBackgroundWorkGroups(tasks) : [] }
}

/** Says behind a colleague's name what it does on the side. */
export function BackgroundWorkBadge({ group, named }: { group?: BackgroundWorkGroup; named?: boolean }) {
  const tr = useTr()
  const { layers } = useVisit()
  if (!group) return null
  const { colleagueId, name } = group
  const text = backgroundWorkText(group, tr)
  return (
    <button
      type="button"
      className={named ? styles.chip : styles.badge}
      aria-label={`${name} · ${text} · ${tr('查看任务详情')}`}
      onClick={(event) => {
        // The badge can sit within something clickable; without this the click would bubble up and
        // set off that handler too.
        event.stopPropagation()
        layers.show({ kind: 'colleagueWork', colleagueId })
      }}
    >
      {named && <b>{name}</b>}
      {text}
      <Icon name="chevronRight" size={14} />
    </button>
  )
}

/** The colleagues that do something for the group in the background. */
export function BackgroundWorkStrip() {
  const tr = useTr()
  const { groups } = useGroups()
  if (groups.length === 0) return null
  return (
    <Strip role="group" aria-label={tr('当前群后台工作')}>
      {groups.map((group) => (
        <BackgroundWorkBadge key={group.colleagueId} group={group} named />
      ))}
    </Strip>
  )
}

/** All that one colleague does there. */
export function BackgroundWorkDialog({ layer, onClose }: LayerProps<'colleagueWork'>) {
  const tr = useTr()
  const { groups, tasks } = useGroups()
  const isTheirs = ({ colleagueId }: { colleagueId?: string }) => colleagueId === layer.colleagueId
  const group = groups.find(isTheirs)
  // When the work ends while the dialog is open, its group can be gone; the title then takes the
  // name from a task of the same colleague, and the general word comes last. An empty name is
  // passed over as well.
  const name = group?.name || tasks.find(isTheirs)?.name || tr('AI同事')
  return (
    <Sheet title={`${name} · ${tr('任务详情')}`} close={onClose}>
      <p className={styles.note}>{tr('查看这位同事在本群的任务与进度。')}</p>
      {group ? (
        <div className={styles.cards}>
          {group.cards.map((task) => (
            <ActingTaskCard key={task.taskId} task={task} />
          ))}
        </div>
      ) : (
        <p className={styles.none}>{tr('暂无可显示的后台工作')}</p>
      )}
    </Sheet>
  )
}
