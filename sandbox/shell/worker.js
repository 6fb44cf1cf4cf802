// Hands requests for the phone's own addresses to the page that plays the phone.

const local = /^\/_(?:capacitor_file_|tovra_media)\//
/** A service of the wide world that the sandbox plays. */
const graph = 'https://graph.microsoft.com/'

self.addEventListener('install', () => self.skipWaiting())
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

self.addEventListener('fetch', (event) => {
  const { url, headers } = event.request
  if (url.startsWith(graph))
    event.respondWith(sendOn(event.request, `/sandbox/graph/${url.slice(graph.length)}`))
  if (local.test(new URL(url).pathname)) {
    event.respondWith(answer(event.clientId, { url, range: headers.get('range') ?? undefined }))
  }
})

async function sendOn(request, url) {
  const { method, headers } = request
  const body = method === 'GET' ? undefined : await request.blob()
  return fetch(url, { method, headers, body, redirect: 'error', cache: 'no-store' })
}

async function answer(asker, request) {
  const windows = await self.clients.matchAll({ type: 'window' })
  const pages = windows.filter((client) => client.frameType === 'top-level')
  // What a frame or a worker asks for is answered by the page around it.
  const page = pages.find((client) => client.id === asker) ?? pages[0]
  if (!page) return new Response(null, { status: 404 })
  const { port1, port2 } = new MessageChannel()
  const reply = new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data)
  })
  page.postMessage(request, [port2])
  const { body = null, status, headers } = await reply
  port1.close()
  return new Response(body, { status, headers })
}
