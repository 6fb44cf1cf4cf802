import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import styles from './feed.module.css'

const shownFaces = 2

/** Says that somebody liked or commented, and leads there. */
export function NoticesPill() {
  const tr = useTr()
  const { ctl, moments, openNotices } = useMomentsHost()
  const { displayNameOf } = useContactNameResolver(ctl)
  const noticeCount = useStore(moments.news, ({ notices }) => notices)
  const [actors, setActors] = useState<readonly string[]>([])
  useEffect(() => {
    if (noticeCount === 0) return setActors([])
    let isWanted = true
    void moments.newestNotices().then(({ items }) => {
      const unseen = items?.filter(({ seen }) => !seen).map(({ actor }) => actor) ?? []
      if (isWanted) setActors([...new Set(unseen)].slice(0, shownFaces))
    })
    return () => {
      isWanted = false
    }
  }, [noticeCount, moments])
  if (noticeCount === 0) return null
  return (
    <button type="button" className={styles.notices} onClick={openNotices}>
      <span className={styles.faces}>
        {actors.map((actor) => (
          <ImAvatar key={actor} ctl={ctl} username={actor} name={displayNameOf(actor)} size={24} />
        ))}
      </span>
      {counted(noticeCount, tr('条新消息'))}
      <Icon name="chevronRight" size={14} />
    </button>
  )
}
