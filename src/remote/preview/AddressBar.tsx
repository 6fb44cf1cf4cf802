import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import { AddressField } from '../AddressField.tsx'
import type { PreviewMode, WebPreview } from './WebPreview.ts'

/** Where the page is, or the next one shall be. */
export function AddressBar({ preview, mode }: { preview: WebPreview; mode: PreviewMode }) {
  const tr = useTr()
  const { address, handle, stage } = useStore(preview)
  const field = useRef<HTMLInputElement>(null)
  const placeholder = tr(
    mode === 'browser' ? '输入局域网地址或网址' : '端口 / 局域网地址 / 网址，如 5173 或 192.168.1.5:8080',
  )
  /** The keyboard makes room for the page. */
  const leaving = (action: () => void) => () => {
    field.current?.blur()
    action()
  }
  return (
    <>
      <AddressField
        ref={field}
        label={placeholder}
        placeholder={placeholder}
        value={address}
        onType={preview.type}
        onSubmit={leaving(preview.submit)}
      >
        {stage === 'starting' && <Spinner />}
      </AddressField>
      <IconButton
        icon={handle && address === handle.target.label ? 'refresh' : 'chevronRight'}
        label={tr(handle ? '刷新或打开' : '打开')}
        onClick={leaving(preview.go)}
      />
    </>
  )
}
