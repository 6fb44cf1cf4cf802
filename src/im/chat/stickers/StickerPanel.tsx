/*
 * Shows one tab at a time out of emoji, favourites and sticker packs, with a strip of tabs below.
 * The data comes from a stickers store that is found through messaging, while the open tab and the
 * editing mode are state of the panel. The open tab decides which list is drawn, and a pack's list
 * gets a way to fetch more only while there may be more and no fetch is running. A picked sticker
 * is noted as recent before it goes to the caller; an emoji goes there directly.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { emojiPalette } from '#composer/emojiPalette.ts'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useTr } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { showInStrip } from '#ui/kit/showInStrip.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { StickerPicture } from './StickerCell.tsx'
import { StickerScroller } from './StickerScroller.tsx'
import { noPages } from './Stickers.ts'
import { favouriteItem, type StickerItem } from './stickerRecords.ts'
import styles from './stickers.module.css'
import { stickersFor } from './stickersFor.ts'

/**
 * These two share one value with the pack ids, both in state and in storage, so a pack must not
 * have either as its id.
 */
const stickerEmojiTab = '__emoji__'
const stickerFavTab = '__fav__'

/**
 * Keyed by the store's favouritesAre, so an empty list says whether it is really empty, still
 * loading or failed.
 */
const noFavourites = {
  failed: '加载失败',
  known: '还没有收藏的表情 —— 长按聊天里的图片,选「收藏为表情」',
  unknown: '加载中…',
}

interface Props {
  onEmoji: (emoji: string) => void
  onSticker: (sticker: StickerItem) => void
}

/** Emoji, the stickers that the user has kept, and a tab for each pack. */
export function StickerPanel({ onEmoji, onSticker }: Props) {
  const tr = useTr()
  const { messaging } = useIm()
  const { me } = messaging.signIn
  const stickers = stickersFor(messaging)
  const { packs, pages, isLoading, error, favourites, favouritesAre, recent } = useStore(stickers)
  // Either failure is enough, and catchUp asks for both the packs and the favourites again.
  useRetries(error !== '' || favouritesAre === 'failed', stickers.catchUp)
  // Holds the account's id, so accounts on one device each keep their own last tab.
  const tabKey = `tovra.im.stickerTab.${me}`
  // Read from storage once, on mounting; later changes go through choose.
  const [chosen, setChosen] = useState(() => keyValue.get(tabKey) ?? stickerEmojiTab)
  const [isEditing, setIsEditing] = useState(false)
  // Undefined for the two fixed tabs, and for a remembered pack that isn't in the list.
  const pack = packs.find(({ id }) => id === chosen)
  const isKnown = pack || chosen === stickerEmojiTab || chosen === stickerFavTab
  // Until the packs are here, the one that was open last may be among them.
  const tab = isKnown || isLoading || error ? chosen : (packs[0]?.id ?? stickerEmojiTab)
  // Setting state while rendering makes React render again at once. It can't loop, because the
  // fallback is a known tab and then equals chosen. The fallback isn't stored; only a tap does
  // that.
  if (tab !== chosen) setChosen(tab)
  const choose = (tab: string) => {
    keyValue.set(tabKey, tab)
    setChosen(tab)
    // Otherwise a return to the favourites would find them still in editing mode, where a tap
    // deletes.
    setIsEditing(false)
  }
  const pick = (item: StickerItem) => {
    stickers.used(item)
    onSticker(item)
  }
  // A pack that was never fetched gets the empty page, which is neither whole nor loading. Its
  // scroller is therefore given onMore and fetches the first stickers by itself.
  const held = (pack && pages.get(pack.id)) ?? noPages
  const isFavourites = tab === stickerFavTab
  // Empty while a remembered pack is still awaited, as its name isn't known yet.
  const title = tab === stickerEmojiTab ? tr('表情') : isFavourites ? tr('收藏') : (pack?.name ?? '')
  // A pack that states no count, or 0, shows how many stickers have been fetched so far.
  const count =
    tab === stickerEmojiTab
      ? emojiPalette.length
      : isFavourites
        ? favourites.length
        : pack?.count || held.items.length
  // Shared by both kinds of scroller. The tab is part of the memory key, so each tab returns to
  // its own scroll position.
  const grid = { recent, memoryKey: `tovra.im.stickerScroll.${me}.${tab}`, onPick: pick }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whoever picks something goes on typing
    <div className={styles.panel} onMouseDown={preventButtonFocusSteal}>
      <div className={styles.head}>
        <h2 className={styles.title}>
          {title} <span className={styles.count}>· {count}</span>
        </h2>
        {isFavourites && favourites.length > 0 && (
          <Button kind="text" onClick={() => setIsEditing(!isEditing)}>
            {tr(isEditing ? '完成' : '编辑')}
          </Button>
        )}
      </div>
      {tab === stickerEmojiTab && <EmojiGrid onPick={onEmoji} />}
      {isFavourites && (
        <StickerScroller
          key={tab}
          {...grid}
          items={favourites.map(favouriteItem)}
          none={tr(noFavourites[favouritesAre])}
          onDelete={
            isEditing && favourites.length > 0 ? ({ file }) => void stickers.deleteFavourite(file) : undefined
          }
        />
      )}
      {pack && (
        <StickerScroller
          key={tab}
          {...grid}
          items={held.items}
          hasFailed={held.hasFailed}
          onMore={held.isWhole || held.isLoading ? undefined : () => void stickers.loadMore(pack.id)}
        />
      )}
      {!pack && !isFavourites && tab !== stickerEmojiTab && <div className={styles.scroller} />}
      {error ? (
        <p className={styles.note} role="alert">
          {tr('表情包拉取失败')}:{error}{' '}
          <Button onClick={() => void stickers.loadPacks()}>{tr('重试')}</Button>
        </p>
      ) : (
        isLoading &&
        packs.length === 0 &&
        tab !== stickerEmojiTab && <p className={styles.note}>{tr('加载中…')}</p>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: these buttons are no form */}
      <div role="group" aria-label={tr('表情')} className={styles.tabs}>
        <Tab label={tr('表情')} isOpen={tab === stickerEmojiTab} onOpen={() => choose(stickerEmojiTab)}>
          <Icon name="smile" size={24} full />
        </Tab>
        <Tab label={tr('收藏')} isOpen={isFavourites} onOpen={() => choose(stickerFavTab)}>
          <Icon name="heart" size={24} full />
        </Tab>
        {packs.map(({ id, name, cover }) => (
          <Tab key={id} label={name} isOpen={tab === id} onOpen={() => choose(id)}>
            <StickerPicture file={cover} />
          </Tab>
        ))}
      </div>
    </div>
  )
}

/**
 * The emoji itself is the React key, so the palette must not hold the same one twice.
 */
const EmojiGrid = ({ onPick }: { onPick: (emoji: string) => void }) => (
  <div className={styles.scroller}>
    <div className={styles.emoji}>
      {emojiPalette.map((emoji) => (
        <button key={emoji} type="button" onClick={() => onPick(emoji)}>
          {emoji}
        </button>
      ))}
    </div>
  </div>
)

interface TabProps {
  label: string
  isOpen: boolean
  onOpen: () => void
  children: ReactNode
}

function Tab({ label, isOpen, onOpen, children }: TabProps) {
  const button = useRef<HTMLButtonElement>(null)
  // Runs on mounting and whenever the tab becomes open, before the browser paints, so the strip
  // isn't first seen in its old position. The button's ref is set by then.
  useLayoutEffect(() => {
    if (isOpen) showInStrip(button.current!)
  }, [isOpen])
  return (
    <button
      ref={button}
      type="button"
      className={styles.tab}
      aria-label={label}
      title={label}
      aria-pressed={isOpen}
      onClick={onOpen}
    >
      {children}
    </button>
  )
}
