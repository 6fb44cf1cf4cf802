import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'
import { bootScript } from '../src/shell/boot/bootScript.ts'
import { defaultTheme, legacyThemes, themeStorageKey, themes } from '../src/ui/theme/themeTable.ts'

/** Puts the boot script with the table of themes into the page's head, and the app's mark where the app will be. */
export function bootPage(): Plugin[] {
  const settings = {
    storageKey: themeStorageKey,
    fallback: defaultTheme,
    legacy: legacyThemes,
    colors: Object.fromEntries(themes.map((theme) => [theme.id, theme.themeColor])),
  }
  const boot: Plugin = {
    name: 'boot-page',
    transformIndexHtml: {
      order: 'pre',
      handler: (html) =>
        html
          .replace(
            '<!-- boot script -->',
            () => `<script>(${bootScript})(${JSON.stringify(settings)})</script>`,
          )
          .replace('<!-- app mark -->', () =>
            readFileSync('public/icon.svg', 'utf8')
              .trim()
              .replace('<svg', '<svg id="boot-mark" aria-hidden="true"'),
          ),
    },
  }
  return [boot, stylesLast]
}

const appStyles = /\s*<link rel="stylesheet"[^>]*href="\.\/assets\/[^>]*>/g

/** Nothing below a style sheet is painted before it has come: the app's own stand below the mark. */
const stylesLast: Plugin = {
  name: 'styles-last',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (html) =>
      html
        .replace(appStyles, '')
        .replace('</body>', (end) => `${html.match(appStyles)?.join('') ?? ''}\n  ${end}`),
  },
}
