/** What the relay gives each small app: `await miniapp.ready()`, then `miniapp.call('storage.get', …)`. */
;(() => {
  const miniapp = (() => {
    const nonce = new URLSearchParams(location.search).get('nonce')
    const waiting = new Map()
    const listeners = new Map()
    let port
    let asked = 0

    const heard = ({ data: { id, ok, result, error, event, data } }) => {
      if (event) return listeners.get(event)?.(data)
      const { resolve, reject } = waiting.get(id)
      waiting.delete(id)
      if (ok) resolve(result)
      else reject(Object.assign(new Error(error.message), error))
    }

    const connected = new Promise((resolve) => {
      addEventListener('message', ({ data, ports, source }) => {
        const isOurs = source === parent && data?.type === 'tovra-miniapp:connect' && data.nonce === nonce
        if (port || !isOurs) return
        port = ports[0]
        port.onmessage = heard
        miniapp.context = data.context
        if (data.context.locale === 'en') speakEnglish()
        resolve(data.context)
      })
    })

    return {
      nonce,
      context: undefined,
      /** Settles once the phone listens. */
      ready() {
        parent.postMessage({ type: 'tovra-miniapp:ready', sdkVersion: 1, nonce }, '*')
        return connected
      },
      call: (method, params) =>
        new Promise((resolve, reject) => {
          const id = `q${++asked}`
          waiting.set(id, { resolve, reject })
          port.postMessage({ id, method, params })
        }),
      on: (event, listener) => listeners.set(event, listener),
      /** As it is, for whoever doesn't keep to the rules. */
      port: () => port,
    }
  })()

  const say = (zh, en) => (miniapp.context?.locale === 'en' ? en : zh)
  /** The English of what stands in the page is beside it: `<h1 data-en="Shopping list">`. */
  function speakEnglish() {
    document.documentElement.lang = 'en'
    for (const element of document.querySelectorAll('[data-en]')) {
      const { en } = element.dataset
      if (element.placeholder === undefined) element.textContent = en
      else element.placeholder = element.ariaLabel = en
    }
  }

  const find = (selector) => document.querySelector(selector)

  /** An element with attributes and content: `make('button', { onclick }, '好')`. */
  const make = (name, attributes = {}, ...content) => {
    const element = Object.assign(document.createElement(name), attributes)
    element.append(...content)
    return element
  }

  Object.assign(window, { miniapp, say, find, make })
})()
