import { type ComponentProps, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useOverlayOpen } from '#ui/back.ts'
import { useModalFocus } from '#ui/modalFocus.ts'
import { OverPage } from '#ui/OverPage.tsx'
import { useDuoNavigationModal } from '#ui/screen/modalCount.ts'
import styles from './FileBrowserPage.module.css'
import { RemoteFileBrowser } from './RemoteFileBrowser.tsx'

type Props = ComponentProps<typeof RemoteFileBrowser>

/** The files of a computer on a page of their own, over whatever opened it. */
export const FileBrowserPage = (props: Props) => (
  <OverPage>
    <BrowserDialog {...props} />
  </OverPage>
)

function BrowserDialog(props: Props) {
  const tr = useTr()
  const page = useRef<HTMLDivElement>(null)
  useModalFocus(page, props.onCancel)
  useOverlayOpen()
  useDuoNavigationModal()
  return (
    <div
      ref={page}
      role="dialog"
      aria-modal="true"
      aria-label={props.browseOnly ? tr('文件收发') : tr('选择工作目录')}
      tabIndex={-1}
      className={styles.page}
    >
      <RemoteFileBrowser {...props} />
    </div>
  )
}
