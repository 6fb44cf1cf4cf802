/*
 * Checks from within the page what the browser lets scripts do there. The functions
 * `tryEverything` and `useEverything` are handed to `page.evaluate`, which runs them in the page,
 * so they can use nothing from this module and get values only as arguments. Foreign requests and
 * inline scripts must be refused, while guest scripts in a sandboxed frame and the app's own
 * worklets, workers and blobs must run.
 */
import { expect, test } from './fixture.ts'

/** Tries in the page what a script would do that somebody smuggled in. */
const tryEverything = async (foreign: string) => {
  const outcomes: Record<string, unknown> = {}
  // Turns success and failure alike into an entry, so a refusal doesn't end the function and the
  // remaining attempts are still made.
  const reaches = (name: string, attempt: Promise<unknown>) =>
    attempt.then(
      () => {
        outcomes[name] = 'done'
      },
      () => {
        outcomes[name] = 'refused'
      },
    )
  const loads = (element: HTMLImageElement | HTMLScriptElement) =>
    new Promise((resolve, reject) => {
      element.onload = resolve
      element.onerror = reject
      element.src = foreign
      document.head.append(element)
    })
  // With `no-cors` a foreign answer without CORS headers still counts as success, so a refusal
  // here has another cause.
  await reaches('request', fetch(foreign, { mode: 'no-cors' }))
  await reaches('picture', loads(new Image()))
  await reaches('script', loads(document.createElement('script')))

  const inline = document.createElement('div')
  // The picture can't be decoded, which would set off the inline handler.
  inline.innerHTML = '<img src="data:," onerror="document.title = \'ran\'">'
  // A script put in through `innerHTML` would not run in any case, so this one is created as an
  // element.
  const written = document.createElement('script')
  written.textContent = "document.title = 'ran'"
  document.body.append(inline, written)
  // The picture's error comes later than the insertion; the title is read after giving it time.
  await new Promise((resolve) => setTimeout(resolve, 200))
  outcomes.inline = document.title === 'ran' ? 'done' : 'refused'
  return outcomes
}

test('a script that gets into the page neither runs nor sends anything away', async ({ page, sandbox }) => {
  // Answers for the foreign host, so a fetch that got out would count as done instead of failing
  // for want of a server.
  await page.route('https://elsewhere.example/**', (route) => route.fulfill({ body: '' }))
  await page.goto(sandbox.url)
  await expect(page.getByRole('radio', { name: '账号密码' })).toBeVisible()
  const outcomes = await page.evaluate(tryEverything, 'https://elsewhere.example/?secret=1')
  expect(outcomes).toEqual({ request: 'refused', picture: 'refused', script: 'refused', inline: 'refused' })
})

test('a frame for guests runs their scripts', async ({ page, sandbox }) => {
  await page.goto(sandbox.url)
  const said = await page.evaluate(async () => {
    const frame = document.createElement('iframe')
    // Without `allow-same-origin` the frame has an opaque origin, which is why both messages are
    // addressed to `*`.
    frame.sandbox.add('allow-scripts')
    frame.src = 'guest.html'
    // Listens before the frame is added, so that its answer can't be missed.
    const heard = new Promise((resolve) => addEventListener('message', ({ data }) => resolve(data)))
    frame.onload = () =>
      frame.contentWindow!.postMessage("<script>parent.postMessage('hello', '*')</script>", '*')
    document.body.append(frame)
    return heard
  })
  expect(said).toBe('hello')
})

/** Uses what recording, previews, databases and viewers are made of. */
const useEverything = async () => {
  const blobOf = (code: string) => URL.createObjectURL(new Blob([code], { type: 'text/javascript' }))
  const processor =
    "registerProcessor('own', class extends AudioWorkletProcessor { process() { return true } })"
  await new AudioContext().audioWorklet.addModule(blobOf(processor))
  // A refused worker would send no message, and the test would end by its time limit.
  await new Promise((resolve) => {
    new Worker(blobOf('postMessage(1)')).onmessage = resolve
  })
  await WebAssembly.compile(new Uint8Array([0, 97, 115, 109, 1, 0, 0, 0]))
  const picture = new Image()
  picture.src = URL.createObjectURL(
    new Blob(['<svg xmlns="http://www.w3.org/2000/svg"/>'], { type: 'image/svg+xml' }),
  )
  await picture.decode()
  // Reached only if no step before has thrown, so the returned `text` vouches for the whole chain.
  return (await fetch('data:,text')).text()
}

test('what the app itself is made of runs', async ({ page, sandbox }) => {
  await page.goto(sandbox.url)
  expect(await page.evaluate(useEverything)).toBe('text')
})
