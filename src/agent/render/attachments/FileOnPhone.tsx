/*
 * Draws a card for a file by its entry among the uploads, and follows that entry as it changes.
 */
import { useContext, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { FileCard } from '#media/cards/FileCard.tsx'
import { UploadsContext } from '../contexts.ts'

/**
 * Kept outside the component, since React subscribes anew whenever it gets another function.
 */
const noChange = () => () => {}

/** A file of a message that waits for its upload. */
export function FileOnPhone({ id, name }: { id: string; name: string }) {
  const tr = useTr()
  const uploads = useContext(UploadsContext)
  const file = useSyncExternalStore(uploads?.subscribe ?? noChange, () => uploads?.find(id))
  const { size = 0, percent, error } = file ?? {}
  // Progress is compared with undefined, so an upload at 0 percent already counts as running.
  return (
    <FileCard
      name={name}
      size={size}
      state={percent === undefined ? 'not' : 'uploading'}
      pct={percent}
      meta={error && tr(error)}
      caption={null}
      onOpen={() => {}}
    />
  )
}
