/*
 * Offers three functions on the window: one signs in, one times a small app opened in the app's
 * own view, and one times the same kind of page in a bare frame. `signIn` has to finish first,
 * since it makes the `services` that both others use. The difference between the two times is what
 * the view adds.
 */
import '../../src/ui/theme/themes.css'
import '../../src/ui/theme/scales.css'
import '../../src/ui/theme/base.css'
import { createRoot } from 'react-dom/client'
import { MiniAppRuntimeView } from '#miniapps/run/MiniAppRuntimeView.tsx'
import { MiniAppServices } from '#miniapps/server/MiniAppServices.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'

/** Small apps as the app runs them, with nothing around. */

const ctl = new MultiNodeController()
let services: MiniAppServices
const root = createRoot(document.body.appendChild(document.createElement('div')))
let opened = 0

async function signIn(url: string, username: string, password: string) {
  const relay = url.replace('http', 'ws')
  const { token } = await ctl.login(relay, username, password, false)
  await ctl.connect(relay, token!, username, password, 'm-bench')
  services = new MiniAppServices(ctl)
}

/** How long it takes until the app is to be seen. */
async function openApp(id: string) {
  const app = await services.client.get(id)
  // The clock starts after the app's data has been fetched, so that request isn't counted.
  const start = performance.now()
  const close = () => root.render(null)
  // A new key for each opening makes React mount the view afresh instead of updating the former
  // one.
  root.render(
    <MiniAppRuntimeView
      key={++opened}
      client={services.client}
      ctl={ctl}
      app={app}
      orientation="portrait"
      onClose={close}
    />,
  )
  await until(() => document.querySelector('[role="dialog"] :not([inert]) > iframe'))
  return performance.now() - start
}

/** How long the app's page needs by itself until it says that it is ready. */
async function loadAlone(id: string) {
  const { entryUrl, launchId } = await services.client.launch(id)
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-scripts')
  frame.src = entryUrl
  const start = performance.now()
  // The listener is there before the frame is attached, so the first message can't be missed.
  // Whatever message comes first ends the wait.
  await new Promise((resolve) => {
    addEventListener('message', resolve, { once: true })
    document.body.append(frame)
  })
  const ms = performance.now() - start
  frame.remove()
  // Each launch is given back, after the clock has been read.
  await services.client.release(id, launchId)
  return ms
}

async function until(isSo: () => unknown) {
  // Looks once per frame, so a time can be late by about one frame.
  while (!isSo()) await new Promise(requestAnimationFrame)
}

Object.assign(window, { loadAlone, openApp, signIn })
