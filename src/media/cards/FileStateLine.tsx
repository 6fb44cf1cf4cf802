import { useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './FileCard.module.css'
import type { FileState } from './fileTransferState.ts'

interface Props {
  state: FileState
  pct?: number
  /** Stands in for what only says whether the file is here; null leaves that out. */
  caption?: string | null
}

const texts: Record<FileState, (tr: Translate, pct: number) => string> = {
  downloaded: (tr) => tr('已下载'),
  downloading: (tr, pct) => `${tr('下载中')} ${pct}%`,
  uploading: (tr, pct) => `${tr('上传中')} ${pct}%`,
  expired: (tr) => tr('已过期 · 服务器已不再保留'),
  not: (tr) => tr('未下载'),
}

/** Tells under a file where it is. */
export function FileStateLine({ state, pct = 0, caption }: Props) {
  const tr = useTr()
  const rests = state === 'downloaded' || state === 'not'
  if (rests && caption === null) return null
  return (
    <span className={styles.state} data-state={state}>
      {rests && caption ? (
        caption
      ) : (
        <>
          {state === 'downloaded' && <Icon name="check" size={12} />}
          {texts[state](tr, pct)}
        </>
      )}
    </span>
  )
}
