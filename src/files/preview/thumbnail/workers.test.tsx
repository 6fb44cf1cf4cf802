/*
 * Runs readDocThumbnail in a browser with the workers that it starts by default, and lets the
 * browser itself judge the pictures by decoding them or laying them out.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { archiveOf } from '../archive/testArchive.ts'
import type { DocThumbnailRequest } from './messages.ts'
import { readDocThumbnail } from './readDocThumbnail.ts'

/**
 * Nothing keeps the controller, so this signal is never aborted.
 */
const { signal } = new AbortController()
/** However long the workers take to start. */
const read = (file: DocThumbnailRequest) => readDocThumbnail(file, signal, new ManualClock())
const page = (text: string) => ({ name: 'a.htm', bytes: new TextEncoder().encode(text) })

/** Throws unless the browser can draw it. */
async function draw(svg: string) {
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  await image.decode()
  return [image.naturalWidth, image.naturalHeight]
}

// 1,799 letters and an emoji are 1,800 code points but 1,801 UTF-16 units. A cut by units would
// leave half a pair, on which encodeURIComponent throws.
test.each([
  [
    'a page with everything',
    '<!doctype html><title>a</title><style>b > i{color:red}</style><br>&nbsp;<hr><b class="x">早😀</b>',
  ],
  ['broken markup', '<table><p><svg><circle r=4></p>&#xd800;&#xffff;&#1;<![CDATA[a]]><a b<c>]]>'],
  ['half an emoji at the cut', `${'a'.repeat(1799)}😀`],
])('%s becomes a picture that the browser draws', async (_, text) => {
  const made = await read(page(text))
  expect(made?.kind === 'html' && (await draw(made.svg))).toEqual([480, 300])
})

test('only what doesn’t lie deep in other things has a height of its own', async () => {
  const style = 'style="height:77px"'
  // The first paragraph lies directly in the body, the second one twelve blocks deep.
  const made = await read(page(`<p ${style}>a</p>${'<div>'.repeat(12)}<p ${style}>a`))
  const picture = new DOMParser().parseFromString(made?.kind === 'html' ? made.svg : '', 'image/svg+xml')
  const drawn = document.importNode(picture.documentElement, true)
  // Styles are computed for elements within a document, so the picture has to hang there until the
  // heights are read.
  document.body.append(drawn)
  const heights = [...drawn.querySelectorAll('p')].map((one) => getComputedStyle(one).height)
  drawn.remove()
  expect(heights[0]).toBe('77px')
  expect(heights[1]).not.toBe('77px')
})

test('a text is read beside the page, and a broken one gives nothing', async () => {
  // There are no relations in this archive, so the text must be found by its usual name.
  const bytes = archiveOf({ 'word/document.xml': '<w:document><w:p><w:t>早</w:t></w:p></w:document>' })
  const name = 'a.docx'
  // Without its first nine bytes the archive no longer begins with a whole entry header.
  const broken = { name, bytes: bytes.slice(9) }
  expect(await read(broken)).toBeUndefined()
  const paragraphs = [{ heading: false, text: '早' }]
  expect(await read({ name, bytes: bytes.slice() })).toEqual({ kind: 'word', paragraphs })
})
