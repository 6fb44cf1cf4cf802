import type { ComponentProps } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { OverDialog } from '#ui/layers/OverDialog.tsx'
import { RemoteFileBrowser } from './RemoteFileBrowser.tsx'

/** The files of a computer on a page of their own, over whatever opened it. */
export function FileBrowserPage(props: ComponentProps<typeof RemoteFileBrowser> & { onCancel: Close }) {
  const tr = useTr()
  return (
    <OverDialog label={props.browseOnly ? tr('文件收发') : tr('选择工作目录')} close={props.onCancel}>
      <RemoteFileBrowser {...props} />
    </OverDialog>
  )
}
