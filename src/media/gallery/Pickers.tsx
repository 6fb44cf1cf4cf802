import { useState } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import type { PickedMedia } from '../picker/handles/PickedMedia.ts'
import { openMediaPicker } from '../picker/openMediaPicker.ts'
import { type PickerEntry, pickerPreset } from '../picker/options/pickerOptions.ts'
import styles from './Gallery.module.css'

const entries: readonly PickerEntry[] = ['ai', 'im', 'moments', 'aiVideo', 'avatar']

/** The picker as each part of the app opens it; with ?shell=android or ?shell=ios it is that of a phone. */
export function Pickers() {
  const [items, setItems] = useState<readonly PickedMedia[]>([])
  const pick = async (entry: PickerEntry) => {
    const result = await openMediaPicker(pickerPreset(entry))
    for (const item of items) item.release()
    setItems(result.items)
  }
  return (
    <>
      <div className={styles.flow}>
        {entries.map((entry) => (
          <Button key={entry} size="small" onClick={() => void pick(entry)}>
            {entry}
          </Button>
        ))}
      </div>
      <p>{items.map(({ name }) => name).join(', ')}</p>
    </>
  )
}
