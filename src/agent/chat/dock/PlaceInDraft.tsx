import { placeName } from '#agent/render/message/placeName.ts'
import { QuotedInDraft } from '#composer/quotes/QuotedInDraft.tsx'
import { useTr } from '#i18n/locale.ts'
import type { MapLocation } from '#shared/text/locationBlocks.ts'
import { Icon } from '#ui/Icon.tsx'

/** The place that goes along with the message. */
export function PlaceInDraft({ place, onRemove }: { place: MapLocation; onRemove: () => void }) {
  const tr = useTr()
  return (
    <QuotedInDraft removeLabel={tr('移除位置')} onRemove={onRemove}>
      <Icon name="pin" size={14} /> {placeName(place)}
    </QuotedInDraft>
  )
}
