/*
 * Offers the text of a message word by word and copies what was picked, then tells in a notice
 * whether that worked.
 */
import { useTr } from '#i18n/locale.ts'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { TextChipSelector } from '#ui/selection/TextChipSelector.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { useIm } from '../../Im.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'

/** The text of a message in single words. */
export function ChipsPage({ layer: { text }, onClose }: LayerProps<'chips'>) {
  const tr = useTr()
  const { notice } = useIm().messaging
  const copy = async (picked: string) => {
    // Closes without waiting for the clipboard; the notice belongs to `messaging`, not to this
    // page, and can still be shown afterwards.
    onClose()
    notice.showImNotice(tr((await copyToClipboard(picked)) ? '已复制' : '复制失败'))
  }
  return (
    <OverPage>
      <TextChipSelector text={text} onCopy={(picked) => void copy(picked)} onClose={onClose} />
    </OverPage>
  )
}
