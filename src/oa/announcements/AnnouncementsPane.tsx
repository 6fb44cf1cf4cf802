/*
 * Shows the announcements of an organisation by day and everything that can be opened over them.
 * The board holds the rows and the unfolded id, while `covering` holds which sheet lies on top;
 * `draw` turns that into the menu, the readers or the editor. An unfolded text that comes into
 * sight is reported to `board.markRead`, unless a sheet covers it. Changes go from the sheets to
 * the board, whose reload brings the new rows back here.
 */
import { useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { useController } from '#relay/useController.ts'
import { isOaAdmin } from '#shared/office/members.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import type { OfficeViewProps } from '../OfficeView.ts'
import { keptPapersOf } from '../papers/keptPapers.ts'
import { AnnouncementBoard } from './AnnouncementBoard.ts'
import { AnnouncementEditor } from './AnnouncementEditor.tsx'
import { AnnouncementEntry } from './AnnouncementEntry.tsx'
import { ActionsSheet, ReadersSheet } from './AnnouncementSheets.tsx'
import styles from './AnnouncementsPane.module.css'
import { announcementDayLabel, announcementDays } from './announcement.ts'

/**
 * Holds the id and not the row, so that `draw` finds the newest row at each render and notices
 * when it is gone.
 */
type Covering = { kind: 'actions' | 'edit' | 'readers'; id: string } | { kind: 'new' }

/** What an organisation tells all of its members. */
export function AnnouncementsPane({ organisation, say }: OfficeViewProps) {
  const tr = useTr()
  const locale = useLocale()
  const today = useToday()
  const isAdmin = useStore(organisation, ({ myRole }) => isOaAdmin(myRole))
  // Made once by the initialiser and kept while the pane is mounted; a new board at each render
  // would forget its rows and what was read.
  const [board] = useState(() => new AnnouncementBoard(organisation))
  const { opened, readErrors } = useStore(board)
  const list = useStore(board.list)
  const kept = useController(organisation.ctl, keptPapersOf)
  const covering = useOver<Covering>()
  const isCovered = useStore(covering, ({ now }) => now !== undefined)
  const confirm = useConfirm()
  // Going back first folds the open text; with nothing unfolded the handler is off.
  useBackHandlerWhen(opened !== undefined, () => {
    board.fold()
    return true
  })

  // The right to change a single row comes with the list, so a list that isn't loaded or has
  // failed allows nothing, not even to an admin.
  const mayChange = isAdmin && list.isLoaded && !list.error
  const remove = async (id: string, close: Close) => {
    // Asks with the title of the id it was given, which needn't be the unfolded one.
    const isRemoved = await confirm({
      title: board.find(id)?.title,
      message: tr('确定删除这条公告?'),
      confirmText: tr('删除'),
      danger: true,
      // Passes on the text of the trouble, or undefined when the board reports none.
      act: async () => (await board.remove(id))?.text,
    })
    if (!isRemoved) return
    // Another announcement that is being read stays open: deleting '1' leaves '2' unfolded.
    if (opened === id) board.fold()
    close()
    say(tr('已删除'))
  }

  const draw = (over: Covering, close: Close) => {
    const id = over.kind === 'new' ? undefined : over.id
    // For a new one the id is undefined, which no row has, so `row` is undefined too.
    const row = list.rows.find((announcement) => announcement.id === id)
    if (over.kind === 'actions')
      return (
        <ActionsSheet
          announcement={row}
          disabled={!mayChange || !row?.canManage}
          close={close}
          onEdit={() => covering.open({ kind: 'edit', id: over.id })}
          onDelete={() => void remove(over.id, close)}
        />
      )
    if (over.kind === 'readers')
      return (
        <ReadersSheet
          announcement={row}
          isAdmin={isAdmin}
          list={list}
          close={close}
          onRefresh={() => void board.reload()}
        />
      )
    // Left over are 'edit' and 'new'. The draft key ends in the id for a change and in a space for
    // a new one, as in `announcement o1 1` and `announcement o1 `, so each announcement and each
    // organisation keeps its own draft.
    return (
      <AnnouncementEditor
        board={board}
        kept={kept}
        draftKey={`announcement ${organisation.id} ${id ?? ''}`}
        edited={id === undefined ? undefined : { id, row }}
        mayChange={mayChange}
        isLoading={list.isLoading}
        close={close}
        onSaved={() => say(tr(id === undefined ? '公告已发布，全员可见' : '已更新'))}
      />
    )
  }
  // Below, `readError` is passed on only while the row is unread. When a later list says that it
  // was read after all, the error disappears with it, though the board still holds the entry. The
  // `rows[0]!` of a day is certain, because `announcementDays` begins each day with a row.
  return (
    <section className={styles.pane} aria-label={tr('公告')}>
      <div className={styles.tools}>
        <span className={styles.note}>{tr('全员可见')}</span>
        <IconButton
          icon="refresh"
          size={16}
          tone="dim"
          label={tr('刷新公告')}
          disabled={list.isLoading}
          onClick={() => void board.reload()}
        />
        {isAdmin && (
          <Button kind="primary" size="small" onClick={() => covering.open({ kind: 'new' })}>
            {tr('发布公告')}
          </Button>
        )}
      </div>
      <Listed
        list={list}
        onRetry={() => void board.reload()}
        scene="message"
        empty={tr('还没有公告')}
        saysOld
      >
        {announcementDays(list.rows).map(({ key, rows }) => (
          <section key={key} className={styles.day}>
            <h2 className={styles.date}>{announcementDayLabel(rows[0]!.createdAt, locale, today)}</h2>
            {rows.map((announcement) => (
              <AnnouncementEntry
                key={announcement.id}
                announcement={announcement}
                isOpen={opened === announcement.id}
                isCovered={isCovered}
                readError={announcement.isUnread ? readErrors.get(announcement.id) : undefined}
                onToggle={() => board.toggle(announcement.id)}
                onSeen={() => void board.markRead(announcement.id)}
                onRetryRead={() => board.retryRead(announcement.id)}
                onReaders={() => covering.open({ kind: 'readers', id: announcement.id })}
                {...(isAdmin &&
                  announcement.canManage && {
                    // Spreading `false` adds nothing, so without the right the prop is absent and
                    // the entry draws no menu button.
                    onManage: () => covering.open({ kind: 'actions', id: announcement.id }),
                  })}
              />
            ))}
          </section>
        ))}
        <div className={styles.end}>
          {list.more ? (
            <Button busy={list.isLoading} onClick={() => void board.list.loadMore()}>
              {tr(list.isLoading ? '加载中…' : '加载更多')}
            </Button>
          ) : (
            tr('已显示全部公告')
          )}
        </div>
      </Listed>
      <Opened over={covering}>{draw}</Opened>
    </section>
  )
}
