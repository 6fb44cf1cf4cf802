/*
 * Shows the shared hub of the signed-in account as a searchable, filterable list, one card for
 * each group and one row for each of its spaces. Groups, loading state and error come from the
 * hub's store, while the search text and the filter belong to the page and narrow what is already
 * loaded without a new request. The refresh button and the retry of the list both end in
 * hub.refresh(). From a card the way leads to the group's chat, from a row into the workbench room
 * of that space.
 */
import { useState } from 'react'
import { fillPlaceholders } from '#i18n/locale.ts'
import { useGroupNotes } from '#im/data/chats/useGroupNotes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { requestImOpen } from '#shared/pendingRoutes.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { openRoom } from '#ui/rooms.ts'
import { useStore } from '#ui/useStore.ts'
import type { WorkbenchHubGroup, WorkbenchSpace } from '../records/space.ts'
import { SpaceMark } from '../spaces/SpaceMark.tsx'
import { hubSpaceName } from '../spaces/spaceIcons.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import {
  countSpaces,
  filterHubGroups,
  type HubFilter,
  hubGroupSpaces,
  type ListedGroup,
} from './hubGroups.ts'
import { workbenchHubFor } from './WorkbenchHub.ts'
import styles from './WorkbenchHubPage.module.css'

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

/** The workbenches of all groups. */
export function WorkbenchHubPage({ ctl, onBack }: Props) {
  const tr = useWorkbenchTr()
  const hub = useController(ctl, workbenchHubFor)
  const view = useStore(hub)
  const { groups, isLoading, summary } = view
  const search = useSearchBox()
  // Lives as long as the page is mounted; a newly mounted page starts with all spaces again.
  const [filter, setFilter] = useState<HubFilter>('all')
  // Worked out anew at each render from the loaded groups, so news from the hub passes through the
  // current search and filter at once.
  const listed = filterHubGroups(groups, { text: search.applied, filter }, tr)
  // Labels a filter with the number of spaces it would leave in all groups, whatever the search
  // says. Two spaces with running work give "运行中 2"; with none the label stands alone, without a
  // 0.
  const counted = (label: string, filter: HubFilter) => {
    const count = countSpaces(groups, filter)
    return count > 0 ? `${label} ${count}` : label
  }
  // Looked up by conv for each card below; a group without an entry shows no note.
  const notes = useGroupNotes(ctl)
  // Comes from the summary rather than from the groups, so the header can have numbers while the
  // groups are still loading. Without a summary, or with 0 groups, the header has no note.
  const counts = summary && { groups: summary.groupCount, spaces: summary.spaceCount }
  // The list is handed all groups as its rows, not the filtered ones. That keeps the text for
  // being in no group apart from the one for a search or filter without a match.
  return (
    <div className={styles.page}>
      <PageHeader
        title={tr('工作台')}
        note={counts && counts.groups > 0 && fillPlaceholders(tr('{groups} 群 · {spaces} 空间'), counts)}
        onBack={onBack}
        actions={
          <IconButton
            icon="refresh"
            label={tr('刷新')}
            disabled={isLoading}
            onClick={() => void hub.refresh()}
          />
        }
      />
      <div className={styles.tools}>
        <SearchField
          {...search.inputProps}
          placeholder={tr('搜群聊或工作台…')}
          label={tr('搜索群聊或工作台')}
          clearLabel={tr('清空')}
        />
        <Segments<HubFilter>
          label={tr('筛选')}
          value={filter}
          onChange={setFilter}
          options={[
            { value: 'all', label: tr('全部') },
            { value: 'running', label: counted(tr('运行中'), 'running') },
            { value: 'tasks', label: counted(tr('有任务'), 'tasks') },
          ]}
        />
      </div>
      <Listed
        list={{ ...view, rows: groups }}
        scene="message"
        empty={tr('你还没有加入任何群聊')}
        onRetry={() => void hub.refresh()}
      >
        {listed.length === 0 && <EmptyState scene="message" text={tr('没有匹配的工作台')} />}
        {listed.map((one) => (
          <Group
            key={one.group.conv}
            {...one}
            note={notes.get(one.group.conv)}
            onOpenGroupChat={() => openChat(ctl, one.group)}
          />
        ))}
      </Listed>
    </div>
  )
}

/**
 * Asks for the chat under the account as well as the conv, leaving it to whoever handles pending
 * routes to open it.
 */
const openChat = (ctl: MultiNodeController, { conv }: WorkbenchHubGroup) => requestImOpen(ctl.account, conv)

/**
 * Carries the spaces left by search and filter beside the whole group, since the card needs both.
 */
interface GroupProps extends ListedGroup {
  /** What tells it from others of its name. */
  note: string | undefined
  onOpenGroupChat: () => void
}

function Group({ group, note, spaces, onOpenGroupChat }: GroupProps) {
  const tr = useWorkbenchTr()
  const { conv, memberCount, title } = group
  // Counts all spaces of the group, not just the rows shown. A group with two spaces of which one
  // is running still says 2 under the running filter, above a single row.
  const counts = { members: memberCount, spaces: hubGroupSpaces(group).length }
  // A group without a title gets "群" as the name for its avatar; the heading and the label of the
  // section stay as they are.
  return (
    <section className={styles.group} aria-label={title}>
      <Card>
        <Row
          leading={<Avatar name={title || '群'} account={conv} size={40} squared />}
          title={title}
          note={
            <span className={styles.about}>
              {note && <span>{note}</span>}
              <span>{fillPlaceholders(tr('{members} 人 · {spaces} 个空间'), counts)}</span>
            </span>
          }
          action={
            <div className={styles.chat}>
              <Button size="small" onClick={onOpenGroupChat}>
                {tr('去群聊')}
              </Button>
            </div>
          }
        />
        {spaces.map((space) => (
          <SpaceRow key={space.id} group={group} space={space} />
        ))}
      </Card>
    </section>
  )
}

/**
 * Shows the figures of the space itself, not those of the group. The tag for running work appears
 * from 1 upwards.
 */
function SpaceRow({ group, space }: { group: WorkbenchHubGroup; space: WorkbenchSpace }) {
  const tr = useWorkbenchTr()
  const { icon, id, openTaskCount, resultCount, runningCount } = space
  const counts = { results: resultCount, tasks: openTaskCount }
  // The title handed to the room is that of the group; the space travels as its id, which is an
  // empty string for the default space of a group that has made none.
  const { conv, title } = group
  return (
    <Row
      leading={<SpaceMark icon={icon} size={32} />}
      title={hubSpaceName(space, tr)}
      note={fillPlaceholders(tr('成果 {results} · 任务 {tasks}'), counts)}
      value={
        runningCount > 0 && (
          <Tag tone="ai">{fillPlaceholders(tr('{running} 运行中'), { running: runningCount })}</Tag>
        )
      }
      onClick={() => openRoom({ room: 'workbench', conv, title, space: id })}
    />
  )
}
