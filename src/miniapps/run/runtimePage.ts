import { inAttribute } from '#shared/text/inAttribute.ts'

const features = [
  'camera',
  'microphone',
  'geolocation',
  'clipboard-read',
  'clipboard-write',
  'fullscreen',
  'payment',
  'usb',
]

/** Where the pages of this very app lie: the only place that its frame may show. */
function homeOf(entryUrl: string) {
  const { origin, pathname } = new URL(entryUrl)
  return `${origin}${pathname.split('/').slice(0, 4).join('/')}/`
}

/**
 * A page of our own around the frame of an app. Only a page around a frame can forbid it to go elsewhere, also before it
 * has loaded; whatever would come from there would otherwise speak in the app's name. It tells `{ posted }`, what the app
 * has posted, and `{ frame: 'loaded' | 'left' }`.
 */
export const runtimePage = (entryUrl: string, title: string) => `<!doctype html>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; frame-src ${homeOf(entryUrl)}; base-uri 'none'; form-action 'none'">
<style>
html, body, iframe { width: 100%; height: 100%; margin: 0; border: 0 }
body { overflow: hidden }
iframe { display: block }
</style>
<script>
const tell = (word) => parent.postMessage(word, '*')
document.addEventListener('securitypolicyviolation', () => tell({ frame: 'left' }))
document.addEventListener('load', ({ target }) => { if (target.localName === 'iframe') tell({ frame: 'loaded' }) }, true)
addEventListener('message', ({ source, data, ports }) => {
  const app = frames[0]
  if (source === parent) app.postMessage(data, '*', ports)
  else if (source === app) tell({ posted: data })
})
</script>
<iframe sandbox="allow-scripts" referrerpolicy="no-referrer" allow="${features.map((name) => `${name} 'none'`).join('; ')}" title="${inAttribute(title)}" src="${inAttribute(entryUrl)}"></iframe>`
