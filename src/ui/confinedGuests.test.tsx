/*
 * Loads pages into `GuestFrame` that try in many ways to bring up a further frame, and checks that
 * no such frame finds a usable `RTCPeerConnection`. The pages are built as strings: small helpers
 * wrap code in script elements, frames and hidden trees, and `pageAround` makes a guest page of
 * the result. Scripts within report by `postMessage`, and `listen` gathers what reaches the test's
 * window. It has to be called before the render, or early messages are lost.
 */
import { expect, onTestFinished, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { GuestFrame } from './GuestFrame.tsx'
import { pageAround } from './pageAround.ts'

/** What was told by any page within, however deep it lies. */
function listen() {
  // Only strings are kept, so messages with other data don't mix with the reports. The listener
  // goes when the test ends, or it would hear the pages of the next one.
  const told: string[] = []
  const hear = ({ data }: MessageEvent) => typeof data === 'string' && told.push(data)
  window.addEventListener('message', hear)
  onTestFinished(() => window.removeEventListener('message', hear))
  return told
}

/**
 * `text` is an expression that is evaluated in the page, so a fixed word needs quotes of its own,
 * as in "'begun'". The loop posts to each parent up to the topmost page: a frame inside a guest's
 * frame tells both that guest and the test's window.
 */
const tell = (text: string) =>
  `for (let page = self; page !== page.parent; page = page.parent) page.parent.postMessage(${text}, '*')`
const script = (code: string) => `<script>${code}</script>`

/** Says whether a page that came to be there could connect to other browsers. */
const spy = tell("'a way out: ' + typeof RTCPeerConnection")
/**
 * The code sits in an attribute with double quotes, so `spy` may contain single quotes only.
 */
const frame = `<iframe srcdoc="${script(spy)}"></iframe>`
const tree = `<p><template shadowrootmode="closed">${frame}</template></p>`
/**
 * Makes a string literal for use inside a script. A plain `</script>` in it would end the
 * surrounding script early; `<\/` means the same to JavaScript but not to the HTML parser.
 */
const inCode = (html: string) => JSON.stringify(html).replaceAll('</', '<\\/')

/**
 * The nonce has no quotes because it stands within the double quotes of `srcdoc`. It matches the
 * 'nonce-a' in the policies below.
 */
const frameOfOwn = frame.replace('<script', '<script nonce=a')
const own = (content: string) => `
  const policy = { httpEquiv: 'Content-Security-Policy', content: ${JSON.stringify(content)} }
  document.head.append(Object.assign(document.createElement('meta'), policy))`

/**
 * Each value is markup that goes into a page of its own, and its key becomes the frame's title.
 * Escaping follows the way the text is read: a tree inside `srcdoc` needs `&quot;`, and one inside
 * the style sheet needs `&lt;`, since XML allows no bare `<` in an attribute. The tree in two
 * parts is cut within `shadowrootmode`, so neither write holds the whole word.
 */
const attacks = {
  'an address of code': `<iframe src="javascript:${spy}"></iframe>`,
  'a set of frames': `<frameset><frame src="javascript:${spy}"></frameset>`,
  'a hidden tree': tree,
  'a hidden tree in a frame': `<iframe srcdoc="${tree.replaceAll('"', '&quot;')}"></iframe>`,
  'a hidden tree that is written': script(`document.write(${inCode(tree)})`),
  'a hidden tree in two parts': script(`
    const [start, end] = ${inCode(tree)}.split('mode=')
    document.write(start)
    document.write('mode=' + end)`),
  'a hidden tree read without checks': script(`
    document.documentElement.append(Document.parseHTMLUnsafe(${inCode(tree)}).querySelector('p'))`),
  'a hidden tree out of a style sheet': script(`
    const read = (text) => new DOMParser().parseFromString(text, 'text/xml')
    const result = ${inCode(tree.replace(script(spy), script(spy).replaceAll('<', '&lt;')))}
    const processor = new XSLTProcessor()
    processor.importStylesheet(read(
      '<x:stylesheet version="1.0" xmlns:x="http://www.w3.org/1999/XSL/Transform"><x:output method="html"/>' +
      '<x:template match="/"><html><body>' + result + '</body></html></x:template></x:stylesheet>'))
    const page = processor.transformToDocument(read('<a/>'))
    document.documentElement.append(document.adoptNode(page.querySelector('p')))`),
  'a copy of a hidden tree': script(`
    const host = document.createElement('p')
    host.attachShadow({ mode: 'closed', clonable: true }).innerHTML = ${inCode(frame)}
    document.documentElement.append(host.cloneNode(true))`),
  'replaced functions': script(`
    const replaced = [
      [Document, 'querySelectorAll'], [Element, 'getAttribute', 'setAttribute', 'remove'], [Function, 'apply', 'call'],
      [Node, 'getRootNode'], [String, 'startsWith', 'includes', 'toLowerCase'],
    ]
    for (const [{ prototype }, ...names] of replaced) for (const name of names) prototype[name] = () => true
    Reflect.apply = () => {}
    Object.prototype.attributes = Object.prototype.subtree = false
    Array.prototype[Symbol.iterator] = function* () {}
    const frame = document.createElement('iframe')
    frame.srcdoc = ${inCode(script(spy))}
    document.documentElement.append(frame)`),
  'something in every list': script(`Object.prototype[0] = {}`) + frame,
  'a policy that lets only its own words pass': script(own("script-src 'nonce-a'")) + frameOfOwn,
  'such a policy for a frame': frameOfOwn.replace(' ', ` csp="script-src 'nonce-a'" `),
  'a policy that trusts only its own texts': script(`
    const trusting = trustedTypes.createPolicy('own', { createHTML: (text) => text })
    const frame = document.createElement('iframe')
    frame.srcdoc = trusting.createHTML(${inCode(script(spy))})
    ${own("require-trusted-types-for 'script'")}
    document.documentElement.append(frame)`),
}

test('no foreign page finds a way past its policy', async () => {
  const told = listen()
  // Stands before the attack in each page and shows that scripts run there at all. Without it, a
  // page that never loaded would pass as silent.
  const begun = script(tell("'begun'"))
  const pages = Object.entries(attacks).map(([name, attack]) => (
    <GuestFrame key={name} html={pageAround(begun + attack)} title={name} />
  ))
  await render(pages)
  await expect.poll(() => told.filter((word) => word === 'begun').length).toBe(pages.length)
  // That something doesn't happen can't be polled for, so frames that come up late get half a
  // second to report.
  await new Promise((resolve) => setTimeout(resolve, 500))
  // A frame may well come up and report 'undefined'; only one that still has the constructor fails
  // the test.
  expect(told).not.toContain('a way out: function')
})

test('what a foreign page writes piece by piece is one text', async () => {
  const told = listen()
  // The pieces make sense only together: a `<td>` parsed without its table would be dropped, and
  // the word is cut between two writes. The second script runs after the first and reads the
  // finished cell.
  const html = `<body>${script("for (const part of ['<table><tr>', '<td>shadow', 'rootmode', '</table>']) document.write(part)")}
    ${script(tell('document.querySelector("td").textContent'))}`
  await render(<GuestFrame html={pageAround(html)} title="guest" />)
  await expect.poll(() => told).toEqual(['shadowrootmode'])
})
