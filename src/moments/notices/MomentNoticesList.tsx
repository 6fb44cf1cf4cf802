import { useTr } from '#i18n/locale.ts'
import { usePeopleNames } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { EmptyState, ErrorState } from '#ui/kit/EmptyState.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import { MomentPicture } from '../media/MomentPicture.tsx'
import { momentTimeLabel, noticeLine } from '../records/labels.ts'
import type { MomentNotice } from '../records/moment.ts'
import styles from './notices.module.css'

/** Who has liked my posts and who has answered me. */
export function MomentNoticesList() {
  const tr = useTr()
  const { notices } = useMomentsHost().moments
  const { error, isLoaded, isLoading, items, more } = useStore(notices)
  if (items.length === 0) {
    if (error)
      return (
        <ErrorState scene="message" message={error} busy={isLoading} onRetry={() => void notices.load()} />
      )
    return isLoaded ? <EmptyState scene="message" text={tr('还没有互动消息')} /> : <ConversationSkeleton />
  }
  return (
    <div className={styles.list}>
      {items.map((notice) => (
        <NoticeRow key={notice.id} notice={notice} />
      ))}
      {more && (
        <Button kind="text" busy={isLoading} onClick={() => void notices.loadEarlier()}>
          {tr('加载更早的')}
        </Button>
      )}
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </div>
  )
}

function NoticeRow({ notice }: { notice: MomentNotice }) {
  const tr = useTr()
  const now = useNow(60_000)
  const { ctl, me, openMoment, openPerson } = useMomentsHost()
  const { displayNameOf } = usePeopleNames(ctl)
  const { actor, createdAt, isLike, momentDeleted, momentId, momentText, momentThumb, seen } = notice
  const name = displayNameOf(actor)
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
            <MomentPicture image={{ file: momentThumb }} />
          </span>
        ) : (
          <span className={styles.post}>{momentText || tr('动态')}</span>
        )}
      </button>
    </div>
  )
}
