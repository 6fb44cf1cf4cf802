import { LocationBubble } from '#media/cards/LocationBubble.tsx'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { MapOpenSheet } from './MapOpenSheet.tsx'
import type { Place } from './mapLinks.ts'

/** A place in a message; a tap asks which map shows it. */
export function PlaceCard({ place, map }: { place: Place; map?: PictureLoader }) {
  const maps = useOver()
  return (
    <>
      <LocationBubble place={place} map={map} onOpen={() => maps.open(true)} />
      <Opened over={maps}>{(_, close) => <MapOpenSheet place={place} onClose={close} />}</Opened>
    </>
  )
}
