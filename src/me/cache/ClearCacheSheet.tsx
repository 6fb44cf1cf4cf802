/*
 * Asks for confirmation before a part of the cache is cleared, with the number of items, their
 * size and a warning about what can't be loaded again. It clears nothing itself: the confirm
 * button calls onClear, and the owner reports progress back through isClearing. While that is set,
 * the sheet refuses to close and its cancel button is disabled.
 */
import { useLocale, useTr } from '#i18n/locale.ts'
import { formatBytes } from '#shared/text/sizes.ts'
import { thingsOf } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './ClearCacheSheet.module.css'
import { cacheKinds, chatFileRetentionDays } from './cacheKinds.ts'
import type { CachePart } from './MediaCache.ts'

interface Props {
  part: CachePart
  usage: { count: number; bytes: number }
  isClearing: boolean
  onClear: () => void
  close: Close
}

/** Says what goes, and whether it can be had again. */
export function ClearCacheSheet({ part, usage, isClearing, onClear, close }: Props) {
  const tr = useTr()
  const locale = useLocale()
  // Undefined for 'file' and 'all', which are not kinds of media. The title for a kind is then not
  // the one chosen.
  const kind = cacheKinds.find(({ id }) => id === part)
  // The entries are functions, so only the chosen title is built. Each kind of media shares the
  // entry 'kind'.
  const title = {
    file: () => tr('清理已下载的文件'),
    all: () => tr('清理全部缓存'),
    // Chinese joins verb and label directly, as in 清理图片, while other locales need a space between
    // the words.
    kind: () => [tr('清理'), tr(kind?.label ?? '')].join(locale === 'zh' ? '' : ' '),
  }
  return (
    <Sheet
      title={title[part === 'file' || part === 'all' ? part : 'kind']()}
      close={close}
      mayClose={() => !isClearing}
      controls={<IconButton icon="close" label={tr('关闭')} onClick={close} />}
      actions={
        <>
          <Button size="tall" disabled={isClearing} onClick={close}>
            {tr('取消')}
          </Button>
          <Button kind="danger" size="tall" busy={isClearing} onClick={onClear}>
            {tr(isClearing ? '清理中…' : '确认清理')}
          </Button>
        </>
      }
    >
      <p>
        {tr('将从这台手机删除')} <b>{usage.count.toLocaleString(locale)}</b> {thingsOf(usage.count, tr('项'))}
        {locale === 'zh' ? '(' : ' ('}
        {formatBytes(usage.bytes)}){locale === 'zh' ? '。' : '.'}
      </p>
      <p className={styles.warning}>
        {part === 'file'
          ? tr('清理后卡片回到「未下载」,再点会重新从服务器下载;超过保留期的文件将下不回来。')
          : `${tr('其中超过')} ${chatFileRetentionDays} ${tr('天的文件服务器上已不再保留,清理后无法再次加载。')}`}{' '}
        {part !== 'file' && tr('「文件传输助手」里的文件只保留 3 天。')}
      </p>
    </Sheet>
  )
}
