/*
 * Draws the foot of the preview: a strip of thumbnails of what is picked, and under it the choice
 * of originals and the confirm button. The target decides what the strip lists: one in 'selected'
 * mode brings its own list, and otherwise the strip follows the live selection. A tap on a
 * thumbnail goes to the picker, which puts another preview target into its view.
 */
import { useLayoutEffect, useRef } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { itemLabel } from '../grid/itemLabel.ts'
import { ConfirmButton } from '../screen/ConfirmButton.tsx'
import { OriginalCheck } from '../screen/OriginalCheck.tsx'
import { usePicker } from '../screen/PickerContext.ts'
import type { ListedItem, PreviewTarget } from '../screen/preview.ts'
import styles from './PreviewBars.module.css'
import { useListedItem } from './useListedItem.ts'

/** What is picked, how it is sent, and the way out with it. */
export function PreviewFoot({ target }: { target: PreviewTarget }) {
  const picker = usePicker()
  const { original, single } = picker.options
  const shown = useListedItem(target, target.index)
  return (
    <div className={styles.foot}>
      <PickedStrip target={target} shownId={shown?.item.id} />
      <div className={styles.row}>
        {original === 'hide' ? <i /> : <OriginalCheck />}
        {!single && <ConfirmButton hasItem={!!shown} onConfirm={() => shown && picker.confirmShown(shown)} />}
      </div>
    </div>
  )
}

function PickedStrip({ target, shownId }: { target: PreviewTarget; shownId: string | undefined }) {
  const picker = usePicker()
  const { picked } = picker
  const selection = useStore(picked.selection)
  // The target's own list keeps an item that was let go of, so the indexes stay put and the item
  // can be picked again; it is only marked as gone.
  const list = target.mode === 'selected' ? target.list : picked.listed(selection)
  // In 'selected' mode only the index moves. From an album a tap leaves the album's order, as
  // showPicked lists what is picked at that moment and starts at this index.
  const show = (index: number) =>
    target.mode === 'selected' ? picker.show({ ...target, index }) : picker.showPicked(index)
  if (!list.length) return null
  return (
    <div className={styles.strip}>
      {list.map((listed, index) => (
        <StripItem
          key={listed.item.id}
          listed={listed}
          current={listed.item.id === shownId}
          gone={!selection.meta.has(listed.item.id)}
          onClick={() => show(index)}
        />
      ))}
    </div>
  )
}

interface StripItemProps {
  listed: ListedItem
  current: boolean
  /** No longer picked. */
  gone: boolean
  onClick: () => void
}

function StripItem({ listed: { item, session }, current, gone, onClick }: StripItemProps) {
  const tr = useTr()
  const locale = useLocale()
  const picker = usePicker()
  const button = useRef<HTMLButtonElement>(null)
  useLayoutEffect(() => {
    // With 'nearest' a thumbnail that is fully in view moves nothing, and one beyond the edge
    // comes in by the shortest way.
    if (current) button.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [current])
  const broken = useStore(picker.thumbs, () => picker.thumbs.isBroken(item.id))
  return (
    <button
      ref={button}
      type="button"
      className={styles.picked}
      aria-label={itemLabel(item, tr, locale)}
      aria-current={current || undefined}
      data-gone={gone || undefined}
      onClick={onClick}
    >
      {broken ? (
        <Icon name="imageBroken" size={18} full />
      ) : (
        // biome-ignore lint/plugin: the phone's library makes it small.
        <img
          src={picker.urlOf(item, 't', picker.sizes().thumb, session)}
          alt=""
          draggable={false}
          onError={() => picker.thumbs.finish(item.id, false)}
        />
      )}
    </button>
  )
}
