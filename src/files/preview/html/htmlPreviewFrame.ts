import { pageAround } from '#ui/pageAround.ts'

const head =
  '<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width,initial-scale=1">'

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

/** Nobody else can reach what plays there. */
const silenceAway = `<script>new IntersectionObserver(([page]) => {
  if (!page.isIntersecting) for (const media of document.querySelectorAll('audio, video')) media.pause()
}).observe(document.documentElement)</script>`

/** A web page from outside, for a `GuestFrame`: it runs its scripts, but can neither fetch nor send anything. */
export function htmlPreviewFrame(text: string): string {
  const own = text.replace(/^\s*<!doctype\s+html\s*>/i, '')
  const policy = `<meta http-equiv="Content-Security-Policy" content="${ownContents}">`
  return pageAround(
    `${head}${policy}${links}${silenceAway}${own}`,
    '<style>html { color-scheme: light; background: Canvas }</style>',
  )
}
