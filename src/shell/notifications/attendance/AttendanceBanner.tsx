import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { AttendanceNotice } from '#shared/office/attendanceNotice.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { tellUnasked } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import styles from './AttendanceBanner.module.css'
import { attendanceNoticesFor } from './AttendanceNotices.ts'

/** Reminds of a punch, above whatever is open, until somebody has dealt with it. */
export function AttendanceBanner({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const notices = useController(ctl, attendanceNoticesFor)
  const notice = useStore(notices, ({ waiting }) => waiting[0])
  useEffect(() => notices.follow(), [notices])
  if (!notice) return null
  return (
    // The next one is another banner: a tap that was meant for the one before doesn't count.
    <div key={notice.route + notice.kind} role="status" className={styles.banner} ref={tellUnasked}>
      <button type="button" className={styles.notice} onClick={() => notices.open(notice)}>
        <Words ctl={ctl} notice={notice} />
      </button>
      <IconButton icon="close" label={tr('关闭')} onClick={() => notices.close(notice)} />
    </div>
  )
}

/** Whoever works for several organisations reads which one it is about. */
function Words({
  ctl,
  notice: { body, org, title },
}: {
  ctl: MultiNodeController
  notice: AttendanceNotice
}) {
  const { orgs } = useOaOrgs(ctl)
  const name = orgs.length > 1 && orgs.find(({ id }) => id === org)?.name
  const isTold = !name || title.includes(name) || body.includes(name)
  return (
    <>
      <strong>{isTold ? title : `${name} · ${title}`}</strong>
      <span>{body}</span>
    </>
  )
}
