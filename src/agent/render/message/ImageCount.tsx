/*
 * Shows a camera glyph and the number of pictures, such as ×3.
 */
import { Glyph } from '#ui/icons/Glyph.tsx'

export const ImageCount = ({ count }: { count: number }) => (
  <>
    <Glyph char="📷" size={18} /> ×{count}
  </>
)
