/*
 * Shows a sheet over the app while the update store knows of a newer release. AppUpdateModal picks
 * that release from the store and lets Opened supply the close function, and Offer draws the sheet
 * from both. The button, the back handler and the sheet itself are all ways to put the offer off,
 * and a forced release has to block all three. The update goes on in the store, so closing the
 * sheet only hides it.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { type Close, Opened } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { type AppUpdate, type AppUpdateInfo, newerRelease } from './AppUpdate.ts'
import styles from './AppUpdateModal.module.css'
import { appUpdateFor } from './appUpdateFor.ts'
import { DownloadProgress } from './DownloadProgress.tsx'

/** Over all pages, and under a question that the user is being asked. */
const layer = 129

/** Offers a new version of the app, or insists on it. */
export function AppUpdateModal({ ctl }: { ctl: MultiNodeController }) {
  const update = useController(ctl, appUpdateFor)
  const release = useStore(update, newerRelease)
  return (
    release && (
      <Opened over={update.offer}>
        {(_, close) => <Offer update={update} release={release} close={close} />}
      </Opened>
    )
  )
}

interface Props {
  update: AppUpdate
  /**
   * Given by the parent, which renders no offer without a release, so Offer needs no check of its
   * own.
   */
  release: AppUpdateInfo
  close: Close
}

function Offer({ update, release, close }: Props) {
  const tr = useTr()
  const { version: installed, download } = useStore(update)
  // True is returned even when the offer stays, so that back is used up here and a forced update
  // can't be passed by going back.
  useBackHandler(() => {
    if (update.mayWait()) close()
    return true
  })
  // The text depends on both: a forced release shows the demand and also its notes if it has them,
  // while an optional one shows either its notes or a general line.
  const { version, force, notes } = release
  const title = tr(force ? '需要更新' : '发现新版本')
  return (
    <Sheet
      label={title}
      close={close}
      mayClose={update.mayWait}
      zIndex={layer}
      unasked
      actions={
        <>
          {!force && (
            <Button size="tall" onClick={close}>
              {tr(download ? '后台下载' : '稍后再更')}
            </Button>
          )}
          <Button
            kind="primary"
            size="tall"
            busy={download !== undefined}
            onClick={() => void update.doUpdate()}
          >
            {tr(download ? '下载中…' : '立即更新')}
          </Button>
        </>
      }
    >
      <div className={styles.head}>
        <span className={styles.sign}>
          <Icon name="refresh" size={22} full />
        </span>
        <div>
          <h2 className={styles.title}>{title}</h2>
          <p className={styles.versions}>
            v{installed} → v{version}
          </p>
        </div>
      </div>
      {force && <p>{tr('当前版本过旧，需更新到 v') + version + tr('才能继续使用。')}</p>}
      {!force && !notes && <p>{tr('有新版本可用，建议及时更新以获得最新体验。')}</p>}
      {notes && <p className={styles.notes}>{notes}</p>}
      <DownloadProgress update={update} />
    </Sheet>
  )
}
