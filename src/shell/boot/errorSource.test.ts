/*
 * Feeds made-up stacks to errorSourceLocation, with the page's origin passed in so that the result
 * doesn't hang on where the test runs.
 */
import { expect, test } from 'vitest'
import { errorSourceLocation } from './errorSource.ts'

/**
 * The message comes first, as in Chrome's stacks, because errorSourceLocation skips the first line
 * unread.
 */
const thrown = (...frames: string[]) =>
  Object.assign(new Error('x'), { stack: ['Error: x', ...frames].join('\n') })
const page = 'https://app.example'

test.each([
  ['a frame of the app', thrown(`    at draw (${page}/assets/index-a_1.js:3:14)`), 'index-a_1.js:3:14'],
  ['a frame without a name', thrown(`draw@${page}/assets/index.js:3:14`), 'index.js:3:14'],
  [
    'foreign and nested frames are passed over',
    thrown(
      '    at a (https://cdn.example/assets/x.js:1:1)',
      `    at b (${page}/assets/sub/x.js:1:1)`,
      `    at c (${page}/assets/own.js:9:2)`,
    ),
    'own.js:9:2',
  ],
  ['no stack', Object.assign(new Error('x'), { stack: undefined }), 'unknown'],
  ['no error', 'text', 'unknown'],
])('%s', (_, value, place) => expect(errorSourceLocation(value, page)).toBe(place))
