/*
 * Offers the favourite mark, sharing and the app's information for a running app. The first two
 * live in stores of their own, `FavoriteMark` and `RunSharing`, whose state becomes the labels,
 * notes and disabled flags of the items. Both entries stay open when chosen and close the menu
 * only once their promise resolves to true, so that a failure can be read where it happened.
 */
import { useState } from 'react'
import { Menu, type MenuItem } from '#ui/kit/Menu.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'
import type { appFacts } from './appFacts.ts'
import { FavoriteMark } from './FavoriteMark.ts'
import type { MiniAppRun } from './MiniAppRun.ts'
import styles from './RunMenu.module.css'
import { type MiniAppShareOffer, RunSharing } from './RunSharing.ts'

interface Props {
  run: MiniAppRun
  client: MiniAppClient
  facts: ReturnType<typeof appFacts>
  onShare: ((offer: MiniAppShareOffer) => Promise<void>) | undefined
  openInfo: () => void
  /** What the menu opens beside; without it the menu is closed, but what was begun in it goes on. */
  anchor: Element | undefined
  close: () => void
}

/** What can be done with the app that runs. */
export function RunMenu({ run, client, facts, onShare, openInfo, anchor, close }: Props) {
  const tr = useMiniAppText()
  // Made once per mount, with the client, id and signal of that first render; later props don't
  // replace them. The hooks stand above the `anchor` check, so both stores outlive a closed menu.
  const [favorite] = useState(() => new FavoriteMark(client, facts.id, run.signal))
  const [sharing] = useState(() => new RunSharing(run, copyToClipboard))
  // While the store has no `isOn` of its own, the listing's mark counts.
  const { isOn = facts.favorite, isBusy, hasFailed } = useStore(favorite)
  const { isBusy: isSharing, outcome, text } = useStore(sharing)
  const isOver = useStore(run, ({ phase }) => phase === 'over')
  if (!anchor) return null

  const shareLabel = tr(onShare ? '分享给好友或群' : '复制分享链接')
  const outcomes = {
    copied: '已复制，可粘贴到聊天中分享。',
    failed: onShare ? '没有分享出去，可以重试或手动复制。' : '复制失败，可选择下方链接手动复制。',
  }
  const items: MenuItem[] = [
    {
      label: tr(isOn ? '移除收藏' : '添加到我的小程序'),
      icon: 'star',
      note: hasFailed ? tr('操作失败，请重试。') : undefined,
      disabled: isBusy || isOver,
      stays: true,
      onSelect: () => void favorite.set(!isOn).then((isDone) => isDone && close()),
    },
    {
      label: shareLabel,
      icon: 'forward',
      note: outcome && tr(outcomes[outcome]),
      disabled: isSharing || isOver,
      stays: true,
      below: outcome === 'failed' && text && (
        <textarea
          className={styles.link}
          aria-label={shareLabel}
          rows={3}
          readOnly
          value={text}
          onFocus={(event) => event.currentTarget.select()}
        />
      ),
      // True comes back only if `onShare` took the offer. A copied link gives false, and the menu
      // stays to show that note.
      onSelect: () => void sharing.share(facts, onShare).then((isDone) => isDone && close()),
    },
    { label: tr('应用信息'), icon: 'info', onSelect: openInfo },
  ]
  return <Menu label={tr('更多')} items={items} anchor={anchor} close={close} />
}
