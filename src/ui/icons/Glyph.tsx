/*
 * Draws an icon in place of a picture character, which stays in the markup beside it. The whole is
 * hidden from screen readers, so the text around it has to carry the meaning.
 */
import styles from './Glyph.module.css'
import { Icon } from './Icon.tsx'
import type { IconName } from './iconPaths.ts'

/**
 * Keys match exactly: the same character with and without the invisible variation selector U+FE0F
 * makes two different keys.
 */
const icons: Record<string, IconName> = {
  '📖': 'book',
  '✏️': 'pencil',
  '📝': 'squarePencil',
  '⌨️': 'keyboard',
  '🔎': 'search',
  '📂': 'folder',
  '🌐': 'globe',
  '🔧': 'settings',
  '⚙': 'settings',
  '🧩': 'puzzle',
  '🔌': 'puzzle',
  '📦': 'puzzle',
  '📷': 'camera',
  '🖥️': 'laptop',
  '📱': 'mobile',
  '📋': 'todo',
  '📨': 'send',
  '📮': 'send',
  '📬': 'mail',
  '🤖': 'robot',
  '👥': 'users',
  '⏳': 'hourglass',
  '⏹': 'stop',
  '✖': 'close',
  '💾': 'drive',
  '🗑️': 'trash',
  '🕘': 'clock',
  '⏰': 'clock',
  '🎨': 'sparkles',
  '💬': 'quote',
  '🙋': 'quote',
  '🗺️': 'pin',
  '📞': 'phone',
  '☎️': 'phone',
  '📵': 'ban',
  '❓': 'quote',
  '🗓': 'clock',
  '⚠️': 'warn',
  '📄': 'file',
  '⬆️': 'download',
  '🔄': 'refresh',
  '⚡': 'sparkles',
}

/** The picture character of a fixed text: it stays in the text, and a line drawing is what one sees. */
export function Glyph({ char, size = 16 }: { char: string; size?: number }) {
  // Undefined for a character that isn't listed, despite the type; then no icon is drawn.
  const icon = icons[char]
  return (
    <span className={styles.glyph} aria-hidden="true">
      <span className={styles.character}>{char}</span>
      {icon && <Icon name={icon} size={size} full />}
    </span>
  )
}
