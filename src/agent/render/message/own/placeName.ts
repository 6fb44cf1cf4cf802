/*
 * Names a place by name and address, or else by coordinates.
 */
import type { MapLocation } from '#shared/text/locationBlocks.ts'

export const placeName = ({ name, address, lat, lng }: MapLocation) =>
  [name, address].filter(Boolean).join(' · ') || `${lat}, ${lng}`
