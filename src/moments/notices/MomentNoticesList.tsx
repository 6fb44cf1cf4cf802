/*
 * Renders the shared notices store as rows, with a button for older ones below them. Each row
 * leads two ways, to the person who acted and to the post concerned, both through callbacks of the
 * host.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import { MomentImageTile } from '../media/MomentImageTile.tsx'
import { momentTimeLabel, noticeLine } from '../records/labels.ts'
import type { MomentNotice } from '../records/moment.ts'
import styles from './notices.module.css'

/** Who has liked my posts and who has answered me. */
export function MomentNoticesList() {
  const tr = useTr()
  const { notices } = useMomentsHost().moments
  const list = useStore(notices)
  // The button for older rows needs both more to load and isNextMissing unset. It calls loadMore,
  // while onRetry calls the store's own retry.
  return (
    <Listed list={list} scene="message" empty={tr('还没有互动消息')} onRetry={() => void notices.retry()}>
      <div className={styles.list}>
        {list.rows.map((notice) => (
          <NoticeRow key={notice.id} notice={notice} />
        ))}
        {list.more && !list.isNextMissing && (
          <Button kind="text" busy={list.isLoading} onClick={() => void notices.loadMore()}>
            {tr('加载更早的')}
          </Button>
        )}
      </div>
    </Listed>
  )
}

function NoticeRow({ notice }: { notice: MomentNotice }) {
  const tr = useTr()
  // Gives the time label its present moment, asked for with an interval of one minute.
  const now = useNow(60_000)
  const { ctl, me, onOpenMoment: openMoment, openPerson } = useMomentsHost()
  const { displayNameOf } = useContactNameResolver(ctl)
  // A deleted post wins over its picture, and the picture over the text. With momentDeleted true
  // and a momentThumb set, the row still shows only the word for deleted; with neither, an empty
  // momentText falls back to the general word for a post.
  const { actor, createdAt, isLike, momentDeleted, momentId, momentText, momentThumb, seen } = notice
  const name = displayNameOf(actor)
  // A seen notice makes data-new undefined, so React leaves the attribute out instead of writing
  // "false", which a selector on its mere presence would still match. The two buttons are siblings
  // because HTML allows no button inside another, and a deleted post disables only the second, so
  // the person can still be opened.
  return (
    <div className={styles.row} data-new={!seen || undefined}>
      <button type="button" className={styles.face} aria-label={name} onClick={() => openPerson(actor)}>
        <ImAvatar ctl={ctl} username={actor} name={name} size={44} />
      </button>
      <button
        type="button"
        className={styles.main}
        disabled={momentDeleted}
        onClick={() => openMoment(momentId)}
      >
        <span className={styles.words}>
          <bdi className={styles.name}>{name}</bdi>
          <span className={styles.line}>
            {isLike && <Icon name="heart" size={14} full />}
            <span>{noticeLine(notice, me, displayNameOf, tr)}</span>
          </span>
          <span className={styles.time}>{momentTimeLabel(createdAt, now, tr)}</span>
        </span>
        {momentDeleted ? (
          <span className={styles.post}>{tr('已删除')}</span>
        ) : momentThumb ? (
          <span className={styles.thumb}>
            <MomentImageTile image={{ file: momentThumb }} />
          </span>
        ) : (
          <span className={styles.post}>{momentText || tr('动态')}</span>
        )}
      </button>
    </div>
  )
}
