import { useState } from 'react'
import { LocationBubble } from '#media/cards/LocationBubble.tsx'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import { MapOpenSheet } from './MapOpenSheet.tsx'
import type { Place } from './mapLinks.ts'

/** A place in a message; a tap asks which map shows it. */
export function PlaceCard({ place, map }: { place: Place; map?: PictureLoader }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <LocationBubble place={place} map={map} onOpen={() => setIsOpen(true)} />
      {isOpen && <MapOpenSheet place={place} onClose={() => setIsOpen(false)} />}
    </>
  )
}
