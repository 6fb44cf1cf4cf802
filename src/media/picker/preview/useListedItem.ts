import { useStore } from '#ui/useStore.ts'
import { type PreviewTarget, previewItem } from '../screen/preview.ts'

const still = { subscribe: () => () => {}, snapshot: () => 0 }

/** The item at a place of what is looked at, as soon as its listing has it. */
export function useListedItem(target: PreviewTarget, index: number) {
  const source = target.mode === 'album' ? target.session : still
  const item = useStore(source, () => previewItem(target, index)?.item)
  const session = target.mode === 'album' ? target.session : target.list[index]?.session
  return item && session && { item, session }
}
