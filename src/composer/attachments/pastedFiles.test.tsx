/*
 * Checks which files of a paste are kept when a picture comes along with copied words.
 */
import { expect, test } from 'vitest'
import { pastedFiles } from './pastedFiles.ts'

const cell = '<style>td { color: red }</style><table><tr><td>110101198203047821</td></tr></table>'

// Each paste holds the same picture and PDF. The picture is dropped only if there is plain text
// and the HTML has words outside its styles; the last case has text but no HTML, so both stay.
test.each([
  ['a cell, of which its program adds a picture', cell, '110101198203047821', ['a.pdf']],
  [
    'a picture of a page',
    '<meta charset="utf-8"><style>a {}</style><img src="a.png">',
    '',
    ['a.png', 'a.pdf'],
  ],
  ['a file, with its name beside it', '', 'a.png', ['a.png', 'a.pdf']],
])('the files of a paste: %s', (_, html, text, names) => {
  const clipboard = new DataTransfer()
  clipboard.setData('text/html', html)
  clipboard.setData('text/plain', text)
  clipboard.items.add(new File(['a'], 'a.png', { type: 'image/png' }))
  clipboard.items.add(new File(['a'], 'a.pdf', { type: 'application/pdf' }))
  expect(pastedFiles(clipboard).map(({ name }) => name)).toEqual(names)
})
