import { expect, test } from 'vitest'
import { resolveHostPath } from './resolveHostPath.ts'

// The folder's own separator is used throughout, without doubling one at its end; "~", a slash or
// a drive leaves the path as given.
test.each([
  ['out/a.png', 'C:\\work\\', 'C:\\work\\out\\a.png'],
  ['out/a.png', '/home/u/', '/home/u/out/a.png'],
  [' a.png ', undefined, 'a.png'],
  ['~/a.png', '/home/u', '~/a.png'],
  ['d:/a.png', '/home/u', 'd:/a.png'],
  ['/a.png', '/home/u', '/a.png'],
])('%s in %s is %s', (path, folder, resolved) => expect(resolveHostPath(path, folder)).toBe(resolved))
