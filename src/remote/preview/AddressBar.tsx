import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './AddressBar.module.css'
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
      <form
        className={styles.form}
        onSubmit={(event) => {
          event.preventDefault()
          leaving(preview.submit)()
        }}
      >
        <Icon name="globe" size={16} full />
        <input
          ref={field}
          type="text"
          inputMode="url"
          enterKeyHint="go"
          autoComplete="off"
          autoCapitalize="off"
          autoCorrect="off"
          spellCheck={false}
          aria-label={placeholder}
          placeholder={placeholder}
          className={styles.input}
          value={address}
          onChange={(event) => preview.type(event.target.value)}
        />
        {stage === 'starting' && <Spinner />}
      </form>
      <IconButton
        icon={handle && address === handle.target.label ? 'refresh' : 'chevronRight'}
        label={tr(handle ? '刷新或打开' : '打开')}
        onClick={leaving(preview.go)}
      />
    </>
  )
}
