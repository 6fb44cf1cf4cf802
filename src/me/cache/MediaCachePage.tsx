/*
 * Lists what chats have left on the phone and lets the user clear one kind, the downloaded files
 * or everything. A MediaCache made once per mount holds the figures; a clear button opens the
 * confirmation sheet for its part, and confirming runs the clearing, closes the sheet and shows a
 * toast. The figures on the page and in the sheet both come from usageOf, so they agree.
 */
import { type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import { useLocale, useTr } from '#i18n/locale.ts'
import { formatBytes } from '#shared/text/sizes.ts'
import { thingsOf } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { useStore } from '#ui/useStore.ts'
import type { MePageProps } from '../pages.ts'
import { CacheSummary } from './CacheSummary.tsx'
import { ClearCacheSheet } from './ClearCacheSheet.tsx'
import { type CacheLook, cacheKinds, chatFileRetentionDays, downloads } from './cacheKinds.ts'
import { type CachePart, MediaCache } from './MediaCache.ts'
import styles from './MediaCachePage.module.css'

/**
 * How long the toast with the result stays, in milliseconds.
 */
const clearedShownForMs = 2600

/** How much room the media of chats take on this phone, to be cleared by kind. */
export function MediaCachePage({ ctl, onBack }: MePageProps) {
  const tr = useTr()
  const locale = useLocale()
  // The cache is bound to the account known at mount, because the index of downloaded files is
  // kept per account.
  const [cache] = useState(() => new MediaCache(knownAccount(ctl)))
  // This subscription also keeps the rows current: usageOf reads the same snapshot during render,
  // including the downloaded files that aren't picked out here.
  const { media, isFull, isClearing } = useStore(cache)
  const asking = useOver<CachePart>()
  // The constructor has already read the figures at hand, so the page shows numbers at once. The
  // refresh then corrects them from a resync of the media index.
  useEffect(() => void cache.refresh(), [cache])

  const clear = async (part: CachePart, close: Close) => {
    // Read before clearing, since the refresh inside clear brings the figure down, and the toast
    // would then report 0 instead of, say, the 3 KB that went.
    const { bytes } = cache.usageOf(part)
    // Resolves to false on failure instead of rejecting, so the sheet closes either way and the
    // toast tells which it was.
    const isClear = await cache.clear(part)
    close()
    showToast(isClear ? `${tr('已清理')} ${formatBytes(bytes)}` : tr('操作失败'), clearedShownForMs)
  }
  // Draws one row for a kind of media or for the downloads. The button is off when there is
  // nothing to clear, and every row's button is off while any clearing runs.
  const row = (part: CachePart, { label, icon, color }: CacheLook) => {
    const { count, bytes } = cache.usageOf(part)
    return (
      <Row
        key={part}
        leading={<Sign icon={icon} color={color} />}
        title={tr(label)}
        note={
          count > 0
            ? `${count.toLocaleString(locale)} ${thingsOf(count, tr('项'))} · ${formatBytes(bytes)}`
            : tr('暂无')
        }
        value={
          <Button
            size="small"
            aria-label={`${tr('清理')} ${tr(label)}`}
            disabled={count === 0 || isClearing}
            onClick={() => asking.open(part)}
          >
            {tr('清理')}
          </Button>
        }
      />
    )
  }
  return (
    <CardsPage title={tr('缓存管理')} onBack={onBack}>
      <Section>
        <Card>
          <CacheSummary media={media} />
        </Card>
      </Section>
      {isFull && (
        <Section>
          <Notice tone="warning">
            {tr(
              '手机存储空间不足:系统拒绝了新的缓存写入,新收到的图片、视频暂时不会保存到本机。清理一部分后会自动恢复。',
            )}
          </Notice>
        </Section>
      )}
      <Section>
        <Card>
          {cacheKinds.map((kind) => row(kind.id, kind))}
          {row('file', downloads)}
        </Card>
      </Section>
      <Section>
        <div className={styles.all}>
          <Button
            size="tall"
            wide
            icon="trash"
            disabled={cache.usageOf('all').count === 0 || isClearing}
            onClick={() => asking.open('all')}
          >
            {tr('清理全部缓存')}
          </Button>
        </div>
        <Aside>{tr('何时清、清什么由你决定;退出登录时会全部清空,已下载的文件除外。')}</Aside>
        <Aside>
          {tr('服务器只保留最近')} {chatFileRetentionDays}{' '}
          {tr('天的聊天文件:清理后,超过这个期限的图片、视频与语音将无法再次加载。')}{' '}
          {tr('「文件传输助手」里的文件只保留 3 天。')}
        </Aside>
        <Aside>
          {tr('云端空间快满时会自动从最早的文件开始滚动清理(像行车记录仪),不需要你动手;本机缓存不受影响。')}
        </Aside>
      </Section>
      <Opened over={asking}>
        {(part, close) => (
          <ClearCacheSheet
            part={part}
            usage={cache.usageOf(part)}
            isClearing={isClearing}
            onClear={() => void clear(part, close)}
            close={close}
          />
        )}
      </Opened>
    </CardsPage>
  )
}

const Aside = ({ children }: { children: ReactNode }) => <p className={styles.aside}>{children}</p>

/**
 * The tint is the colour with two hex digits of alpha added: #4f8ce8 becomes #4f8ce821, about 13%
 * opaque. This works only with colours written as six hex digits.
 */
const Sign = ({ icon, color }: { icon: IconName; color: string }) => (
  <span className={styles.sign} style={{ '--kind': color, '--tint': `${color}21` } as CSSProperties}>
    <Icon name={icon} size={18} full />
  </span>
)
