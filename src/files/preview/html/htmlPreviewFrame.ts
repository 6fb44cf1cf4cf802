import { inAttribute } from '#shared/text/inAttribute.ts'

const head =
  '<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width,initial-scale=1">'

const policy = (rules: string) => `<meta http-equiv="Content-Security-Policy" content="${rules}">`

/** What a page holds itself may be shown and run; nothing is fetched. */
const ownContents = [
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  'img-src data: blob:',
  'media-src data: blob:',
  'font-src data:',
  "base-uri 'none'",
  "form-action 'none'",
].join('; ')

/** Links lead to places within the page only: any other would leave an empty frame. */
const links = `<script>addEventListener('click', (event) => {
  const link = event.target.closest?.('a[href], area[href]')
  if (!link) return
  event.preventDefault()
  const [, place] = /^#(.+)/.exec(link.getAttribute('href')) ?? []
  if (!place) return
  const name = decodeURIComponent(place)
  ;(document.getElementById(name) ?? document.getElementsByName(name)[0])?.scrollIntoView()
}, true)</script>`

/**
 * A page around a web page from outside. The inner one runs its scripts, but can neither fetch nor send anything: not
 * even by leading its frame elsewhere, which only the page around it can forbid.
 */
export function htmlPreviewFrame(text: string): string {
  const own = text.replace(/^\s*<!doctype\s+html\s*>/i, '')
  const inner = `${head}${policy(ownContents)}${links}${own}`
  return `${head}${policy(`${ownContents}; frame-src 'none'`)}<style>
html, body, iframe { width: 100%; height: 100%; margin: 0; border: 0 }
html { color-scheme: light; background: Canvas }
body { overflow: hidden }
iframe { display: block }
</style><iframe sandbox="allow-scripts" title="HTML" srcdoc="${inAttribute(inner)}"></iframe>`
}
