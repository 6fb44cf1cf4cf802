import type { Plugin } from 'vite'
import { bootScript } from '../src/shell/boot/bootScript.ts'
import { defaultTheme, legacyThemes, themeStorageKey, themes } from '../src/ui/theme/themeTable.ts'

/** Puts the boot script with the table of themes into the page's head. */
export function bootPage(): Plugin {
  const settings = {
    storageKey: themeStorageKey,
    fallback: defaultTheme,
    legacy: legacyThemes,
    colors: Object.fromEntries(themes.map((theme) => [theme.id, theme.themeColor])),
  }
  return {
    name: 'boot-page',
    transformIndexHtml: {
      order: 'pre',
      handler: (html) =>
        html.replace(
          '<!-- boot script -->',
          () => `<script>(${bootScript})(${JSON.stringify(settings)})</script>`,
        ),
    },
  }
}
