/*
 * Shows a sheet with the phone's installed apps, narrows it by a search and hands the chosen app
 * to the caller. The list is read when the sheet opens and again on a retry; the search works on
 * the list already read and never asks the phone.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './InstalledAppPicker.module.css'
import { type InstalledApp, listInstalledApps } from './installedApps.ts'
import { searchInstalledApps } from './searchInstalledApps.ts'

interface Props {
  open: boolean
  onClose: Close
  onSend: (app: InstalledApp) => void
}

/** Lets the user send one of the phone's apps. */
export const InstalledAppPicker = ({ open, ...props }: Props) => open && <Picker {...props} />

/**
 * Mounted only while the sheet is open, so each opening starts with an empty search and a fresh
 * reading of the apps.
 */
function Picker({ onClose, onSend }: Omit<Props, 'open'>) {
  const tr = useTr()
  const { applied, inputProps, searching } = useSearchBox()
  const { apps, error, isLoading, load } = useInstalledApps()
  const found = searchInstalledApps(apps ?? [], applied)
  const search = useRef<HTMLDivElement>(null)
  // The input is reached through the wrapper around the search field. `preventScroll` keeps the
  // browser from moving the page to it while it takes the focus.
  useEffect(() => search.current?.querySelector('input')?.focus({ preventScroll: true }), [])
  return (
    <Sheet title={tr('发送应用')} close={onClose}>
      <div className={styles.picker}>
        <div ref={search} className={styles.search}>
          <SearchField {...inputProps} placeholder={tr('搜索应用名或包名…')} />
        </div>
        <Listed
          list={{
            rows: found,
            isLoaded: apps !== undefined,
            isLoading,
            error: error === undefined ? '' : `${tr('读取应用列表失败')}: ${error}`,
          }}
          scene="message"
          waiting={<p className={styles.note}>{tr('正在读取应用列表…')}</p>}
          empty={tr(searching ? '没有匹配的应用' : '没有可发送的应用')}
          onRetry={load}
        >
          {found.map((app) => (
            <Row
              key={app.packageName}
              leading={<AppIcon png={app.icon} />}
              title={app.label}
              note={app.packageName}
              leads="nowhere"
              onClick={() => {
                // The sheet closes before the app is handed over, an order that the tests check.
                onClose()
                onSend(app)
              }}
            />
          ))}
        </Listed>
      </div>
    </Sheet>
  )
}

const AppIcon = ({ png }: { png: string | undefined }) => (
  <span className={styles.icon}>
    {png ? <GivenPicture src={`data:image/png;base64,${png}`} alt="" /> : <Icon name="grid" size={22} />}
  </span>
)

function useInstalledApps() {
  // Serves only as the effect's dependency: a new number makes the list be read again.
  const [attempt, setAttempt] = useState(0)
  const [state, setState] = useState<{ apps?: readonly InstalledApp[]; error?: string; isLoading: boolean }>({
    isLoading: true,
  })
  useEffect(() => {
    // The clean-up turns this off on unmount or before the next attempt, so a late answer can't
    // overwrite a newer state.
    let current = true
    listInstalledApps().then(
      (apps) => current && setState({ apps, isLoading: false }),
      (error: unknown) => current && setState({ error: errorMessage(error), isLoading: false }),
    )
    return () => {
      current = false
    }
  }, [attempt])
  const load = () => {
    // Keeps the earlier error or list in place until the new answer comes; only the loading mark
    // changes.
    setState((before) => ({ ...before, isLoading: true }))
    setAttempt(attempt + 1)
  }
  return { ...state, load }
}
