import type { ReactNode } from 'react'
import { QuotedInDraft } from '#composer/quotes/QuotedInDraft.tsx'
import { useTr } from '#i18n/locale.ts'
import { MapOpenSheet } from '#location/maps/MapOpenSheet.tsx'
import { type MapLocation, placeName } from '#shared/text/locationBlocks.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import styles from './PlaceInDraft.module.css'

interface Props {
  place: MapLocation
  onRemove: () => void
  /** A button beside it. */
  children?: ReactNode
}

/** The place that goes along with the message. */
export function PlaceInDraft({ place, onRemove, children }: Props) {
  const tr = useTr()
  const looking = useOver()
  return (
    <div className={styles.line}>
      <QuotedInDraft removeLabel={tr('移除位置')} onRemove={onRemove}>
        <button
          type="button"
          className={styles.place}
          title={tr('查看位置')}
          onClick={() => looking.open(true)}
        >
          <Icon name="pin" size={14} /> {placeName(place)}
        </button>
      </QuotedInDraft>
      {children}
      <Opened over={looking}>{(_, close) => <MapOpenSheet place={place} onClose={close} />}</Opened>
    </div>
  )
}
