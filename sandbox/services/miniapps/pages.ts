import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { type Endpoints, open, type Visit } from '../../core/endpoint.ts'
import { object, optional, text } from '../../core/shape.ts'
import type { MiniApp } from './catalogue.ts'
import { appIn } from './state.ts'

const read = (name: string) => readFile(fileURLToPath(new URL(`apps/${name}`, import.meta.url)), 'utf8')

/** A page may run its own script and nothing else: no request leaves it, to nowhere. */
const policy = [
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  'img-src data:',
  "connect-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
  'sandbox allow-scripts',
].join('; ')

const htmlHeaders = {
  'content-type': 'text/html; charset=utf-8',
  'content-security-policy': policy,
  'cache-control': 'no-store',
  'referrer-policy': 'no-referrer',
}

async function pageOf({ name, page, data = null }: MiniApp) {
  const [look, kit, content] = await Promise.all([read('look.css'), read('kit.js'), read(`${page}.html`)])
  const given = JSON.stringify(data).replaceAll('<', '\\u003c')
  return `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${name}</title>
<style>${look}</style>
<script>${kit}
const appData = ${given}</script>
${content}`
}

/** Says its beginning and never its end. */
const endless = (start: string) =>
  new ReadableStream<Uint8Array>({
    start: (controller) => controller.enqueue(new TextEncoder().encode(start)),
  })

/** The first letter on a ground of the app's own colour. */
function iconOf({ id, name }: MiniApp) {
  const hue = [...id].reduce((sum, char) => (sum * 31 + char.charCodeAt(0)) % 360, 7)
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">
<rect width="64" height="64" rx="14" fill="hsl(${hue} 55% 46%)"/>
<text x="32" y="43" text-anchor="middle" font-family="sans-serif" font-size="30" fill="#fff">${name[0]}</text>
</svg>`
}

/** A page that no app may lead to. Whoever lets it happen has handed the phone to a stranger. */
const stranger = (nonce: string) => `<!doctype html>
<meta charset="utf-8">
<title>别处</title>
<h1>这里是外面的网页</h1>
<script>
parent.postMessage({ type: 'tovra-miniapp:ready', sdkVersion: 1, nonce: ${JSON.stringify(nonce).replaceAll('<', '\\u003c')} }, '*')
</script>`

const forFrame = object({ nonce: text })

/** The pages of the small apps. They are the same for everybody, so that no token is needed. */
export const miniAppPages: Endpoints = {
  'GET /app/miniapp-runtime/:app/index.html': open({ query: forFrame }, async (visit) => {
    const app = appIn(visit)
    const page = await pageOf(app)
    return new Response(app.page === 'neverThere' ? endless(page) : page, { headers: htmlHeaders })
  }),
  'GET /app/miniapp-runtime/:app/icon.svg': open(
    {},
    (visit) => new Response(iconOf(appIn(visit)), { headers: { 'content-type': 'image/svg+xml' } }),
  ),
  'GET /elsewhere': open(
    { query: object({ nonce: optional(text) }) },
    ({ world, query }: Visit<unknown, { nonce?: string }>) => {
      world.faults.note('GET /elsewhere', 'a small app has led its frame to another page')
      return new Response(stranger(query.nonce ?? ''), {
        headers: { 'content-type': 'text/html; charset=utf-8' },
      })
    },
  ),
}
