/*
 * Gives a card one AttachedFile for as long as it is mounted, looks at it on mounting, and hands
 * out its facts, trouble and download percentage as they change.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useDownload } from '#files/phone/useDownload.ts'
import { useStillWanted } from '#ui/layers/useStillWanted.ts'
import { useStore } from '#ui/useStore.ts'
import { AttachedFile, type FileRoad } from './AttachedFile.ts'

/** The file of a card, which finds out about it at once. */
export function useAttachedFile(road: FileRoad) {
  const [file] = useState(() => new AttachedFile())
  const look = useEffectEvent(() => file.look(road))
  // Runs once per mount; the effect event lets it use the present road without listing it.
  useEffect(() => void look(), [])
  const isStillWanted = useStillWanted()
  return {
    file,
    open: () => void file.open(road, isStillWanted()),
    percent: useDownload(road.key),
    facts: useStore(file).facts,
    note: useStore(file.trouble).text,
  }
}
