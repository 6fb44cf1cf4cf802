/*
 * Passes the calls of a preview proxy over one WebSocket to the sandbox and shows pages in a
 * dialog. Ports numbers each question and matches the answer by that number, while messages that
 * name an event go to the app through phone.emit. The forward proxy is only played: setProxy and
 * clearProxy flip a flag, and openBrowser needs it set before it asks the sandbox for an address
 * to show.
 */
import { anyText, count, listOf, object, oneOf, optional, record, text } from '../../../core/shape.ts'
import type { Phone, Subject } from '../Phone.ts'
import { method } from '../plugin.ts'

const nothing = object({})

/** The line to the sandbox, which listens at real ports for this phone. */
class Ports {
  /**
   * Holds the promise, not the socket, so questions asked while it is still connecting share one
   * connection. It is made at the first question.
   */
  #socket: Promise<WebSocket> | undefined
  readonly #answers = new Map<number, (result: unknown) => void>()
  #last = 0

  constructor(private readonly phone: Phone) {}

  ask = async (name: string, request: unknown = {}) => {
    this.#socket ??= this.#connect()
    const socket = await this.#socket
    const id = ++this.#last
    socket.send(JSON.stringify({ id, name, request }))
    // Registering after send is early enough, since a message event can't run before this code has
    // given way.
    return new Promise((resolve) => this.#answers.set(id, resolve))
  }

  #connect() {
    // Replaces only the first "http", so an https page gets wss and an http page gets ws.
    const socket = new WebSocket(`${location.origin.replace('http', 'ws')}/sandbox/shell/ports`)
    socket.addEventListener('message', ({ data }) => {
      const { id, result, event, data: told } = JSON.parse(data)
      // Events carry no answer for a waiting question, so they leave here before the lookup by id.
      if (event) return this.phone.emit('PreviewProxy', event, told)
      this.#answers.get(id)?.(result)
      // Each id is answered once; dropping it keeps the map down to the open questions.
      this.#answers.delete(id)
    })
    return new Promise<WebSocket>((resolve, reject) => {
      socket.addEventListener('open', () => resolve(socket))
      socket.addEventListener('error', () => reject(new Error('the sandbox gives no ports')))
    })
  }
}

/** A browser window over the app. */
function showWindow(address: string, closed: () => void) {
  const dialog = document.createElement('dialog')
  const close = Object.assign(document.createElement('button'), { textContent: 'Close the browser' })
  const frame = Object.assign(document.createElement('iframe'), { src: address, title: 'browser' })
  frame.style.cssText = 'display: block; width: 80vw; height: 70vh; border: 0; background: white'
  dialog.append(close, frame)
  document.body.append(dialog)
  close.onclick = () => dialog.close()
  // Runs for the button, for closeBrowser and for the Escape key alike, so the clean-up and the
  // notice to the app stand here and not in the button.
  dialog.onclose = () => {
    dialog.remove()
    closed()
  }
  // The dialog has to be in the document by now, or showModal throws.
  dialog.showModal()
  return dialog
}

/** Pages of a computer, served by the phone itself or shown in a browser window. */
export const preview: Subject = (phone) => {
  const ports = new Ports(phone)
  // Makes a handler that sends its request on unchanged, under the given name.
  const passed = (name: string) => (request: unknown) => ports.ask(name, request)
  let window: HTMLDialogElement | undefined
  let hasProxy = false
  const content = { text: optional(anyText), dataBase64: optional(text) }
  return {
    PreviewProxy: {
      start: method(object({ port: count }), passed('start')),
      respond: method(
        object({ reqId: text, status: count, statusText: anyText, headers: record, bodyBase64: anyText }),
        passed('respond'),
      ),
      respondError: method(
        object({ reqId: text, status: oneOf(502), message: text }),
        passed('respondError'),
      ),
      wsDeliver: method(object({ wsId: text, ...content }), passed('wsDeliver')),
      wsClose: method(
        object({ wsId: text, code: optional(count), reason: optional(anyText) }),
        passed('wsClose'),
      ),
      tcpDeliver: method(object({ tcpId: text, dataBase64: anyText }), passed('tcpDeliver')),
      tcpClose: method(object({ tcpId: text }), passed('tcpClose')),
      stop: method(nothing, passed('stop')),
      startForwardProxy: method(object({ port: count }), () => ({ port: 8118 })),
      setProxy: method(object({ host: oneOf('127.0.0.1'), port: oneOf(8118), bypass: listOf(text) }), () => {
        hasProxy = true
      }),
      clearProxy: method(nothing, () => {
        hasProxy = false
      }),
      stopForwardProxy: method(nothing, passed('stop')),
      openBrowser: method(object({ url: text }), async ({ url }) => {
        // Checked before the sandbox is asked, so a refused call opens nothing there.
        if (!hasProxy) throw new Error('the window would not go through the proxy')
        // The frame loads the address the sandbox returns, while the app is told the one it asked
        // for.
        const { url: address } = (await ports.ask('openWindow', { url })) as { url: string }
        window = showWindow(address, () => phone.emit('PreviewProxy', 'browserclose', {}))
        phone.emit('PreviewProxy', 'browsernav', { url, title: '' })
      }),
      closeBrowser: method(nothing, () => window?.close()),
    },
  }
}
