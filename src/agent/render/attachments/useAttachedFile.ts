import { useEffect, useEffectEvent, useState } from 'react'
import { useStillWanted } from '#ui/layers/useStillWanted.ts'
import { useStore } from '#ui/useStore.ts'
import { AttachedFile, type FileRoad } from './AttachedFile.ts'

/** The file of a card, which finds out about it at once. */
export function useAttachedFile(road: FileRoad) {
  const [file] = useState(() => new AttachedFile())
  const look = useEffectEvent(() => file.look(road))
  useEffect(() => {
    void look()
    return () => file.cancel()
  }, [file])
  const isStillWanted = useStillWanted()
  return { file, open: () => void file.open(road, isStillWanted()), ...useStore(file) }
}
