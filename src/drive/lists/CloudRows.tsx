/*
 * Renders the store's lists as sections of rows, with loading, empty and error states around them.
 * A tap hands the id to the caller; a swipe on the user's own rows leads to a confirmed deletion
 * through the store. An error stands above the rows and doesn't replace them, since the store
 * keeps the last lists it had.
 */
import { type ReactNode, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import type { CloudLists } from './CloudLists.ts'
import styles from './CloudRows.module.css'
import type { CloudList, CloudListItem } from './cloudList.ts'
import { ItemNote } from './ItemNote.tsx'
import type { CloudListKind } from './listKinds.ts'
import { SwipeDeleteRow } from './SwipeDeleteRow.tsx'

interface Props {
  ctl: MultiNodeController
  lists: CloudLists
  conv: string | undefined
  onOpen: (id: string) => void
}

interface Shown {
  title?: string
  rows: readonly CloudListItem[]
  /** They may be deleted here. */
  isOwn?: boolean
}

/**
 * In a group there is a single section without title or `isOwn`, so it has no heading and its rows
 * can't be deleted. Elsewhere, `mine` and `sharedOut` are the two that allow it.
 */
function sectionsOf(kind: CloudListKind, lists: CloudList, conv: string | undefined): Shown[] {
  const all: Shown[] =
    conv !== undefined
      ? [{ rows: lists.inGroups.filter((item) => item.conv === conv) }]
      : [
          { title: kind.mine, rows: lists.mine, isOwn: true },
          { title: '我分享给别人的', rows: lists.sharedOut, isOwn: true },
          { title: '我接收到的分享', rows: lists.sharedIn },
          { title: kind.inGroups, rows: lists.inGroups },
        ]
  // Empty sections go, so a result of length 0 means that nothing at all is there and the empty
  // state is shown.
  return all.filter(({ rows }) => rows.length > 0)
}

/** What can be opened, by how the user reaches it; in a group, what hangs there. */
export function CloudRows({ conv, ctl, lists: store, onOpen }: Props) {
  const tr = useTr()
  const confirm = useConfirm()
  const { kind } = store
  const { error, lists } = useStore(store)
  // `store.retry` only reads again when loading failed; after a failed deletion it does nothing,
  // and the message stays.
  useRetries(error !== '', store.retry)
  // One id for the whole screen, so uncovering a row covers the previous one. An item can also
  // stand under the groups with the same id, which is why `open` asks for `isOwn` too.
  const [openRow, setOpenRow] = useState<string | null>(null)
  const noteOf = (item: CloudListItem) => <ItemNote ctl={ctl} item={item} lists={lists} conv={conv} />
  const remove = async (item: CloudListItem) => {
    const { id, title } = item
    // Covers the delete button again before asking, so the row is back in place even if the user
    // declines.
    setOpenRow(null)
    await confirm({
      title: `${tr(kind.delete)}「${title || tr(kind.title)}」?`,
      message: (
        <>
          {noteOf(item)}
          <br />
          {tr(kind.deleteNote)}
        </>
      ),
      confirmText: tr('删除'),
      danger: true,
      // The error is read after the await, when the store has already written down why the
      // deletion failed; undefined stands for success.
      act: async () => ((await store.delete(id)) ? undefined : store.snapshot().error),
    })
  }
  const sections = lists ? sectionsOf(kind, lists, conv) : []
  // The skeleton needs both lists and error to be missing. Row keys join id and `conv`, because
  // one item may hang in several groups and then appears once for each.
  return (
    <div className={styles.content}>
      {error && (
        <div role="alert" className={styles.trouble}>
          <span>{error}</span>
          <Button kind="text" size="small" onClick={() => void store.reload()}>
            {tr('重试')}
          </Button>
        </div>
      )}
      {!lists && !error && <ConversationSkeleton />}
      {lists && sections.length === 0 && (
        <EmptyState scene="message" text={tr(conv === undefined ? kind.empty : kind.emptyGroup)} />
      )}
      {sections.map(({ isOwn, rows, title }) => (
        <Section key={title ?? ''} title={title && tr(title)} note={title && rows.length}>
          <Card>
            {rows.map((item) => (
              <SwipeDeleteRow
                key={`${item.id} ${item.conv}`}
                rowKey={item.id}
                open={isOwn === true && openRow === item.id}
                onOpenChange={setOpenRow}
                onTap={() => onOpen(item.id)}
                {...(isOwn && { onDelete: () => void remove(item) })}
              >
                <Content item={item} kind={kind}>
                  {noteOf(item)}
                </Content>
              </SwipeDeleteRow>
            ))}
          </Card>
        </Section>
      ))}
    </div>
  )
}

interface ContentProps {
  item: CloudListItem
  kind: CloudListKind
  /** What tells it from others. */
  children: ReactNode
}

/**
 * Without a `level` there is no tag; any value other than `editor` is shown as view only.
 */
function Content({ children, item, kind }: ContentProps) {
  const tr = useTr()
  const { level, title } = item
  return (
    <>
      <span className={styles.tile} data-kind={kind.name} aria-hidden="true">
        <Icon name={kind.icon} size={20} full />
      </span>
      <span className={styles.words}>
        <span className={styles.title}>{title || tr(kind.title)}</span>
        <small>{children}</small>
      </span>
      {level && <Tag>{tr(level === 'editor' ? '可编辑' : '仅查看')}</Tag>}
    </>
  )
}
