import { LocationBubble } from '#media/cards/LocationBubble.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { MapOpenSheet } from './MapOpenSheet.tsx'
import type { Place } from './mapLinks.ts'

/** A place in a message; a tap asks which map shows it. */
export function PlaceCard({ place }: { place: Place }) {
  const maps = useOver()
  return (
    <>
      <LocationBubble place={place} onOpen={() => maps.open(true)} />
      <Opened over={maps}>{(_, close) => <MapOpenSheet place={place} onClose={close} />}</Opened>
    </>
  )
}
