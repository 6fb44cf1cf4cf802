/*
 * Logs in to the first relay node, connects with the token it gets and then draws the gallery; if
 * either step throws, nothing is drawn.
 */
import { relayNodes } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { drawPage } from '#ui/kitPage/drawPage.tsx'
import { Gallery } from './Gallery.tsx'

/** The demo account of the sandbox that serves this page. */
async function signedIn() {
  const ctl = new MultiNodeController()
  const [node] = relayNodes
  const { token = '' } = await ctl.login(node!.ws, 'demo', 'sandbox-demo', false)
  await ctl.connect(node!.ws, token, 'demo', '', 'gallery')
  return ctl
}

await drawPage(<Gallery ctl={await signedIn()} />)
