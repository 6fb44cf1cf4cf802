/*
 * Checks searchHosts with two fixed computers and a translation that returns its text unchanged,
 * so the queries are compared with the Chinese labels.
 */
import { expect, test } from 'vitest'
import { searchHosts } from './hostSearch.ts'

const mac = { device: 'a', name: '书房', online: true, platform: 'darwin', client: 'desktop' } as const
const server = {
  device: 'b',
  name: 'build-02',
  online: false,
  platform: 'linux',
  client: 'cli',
  version: '3.8.2',
} as const

test.each([
  ['Mac OS', [mac]],
  ['', [mac, server]],
  ['命令行 V3.8', [server]],
  ['香港', [server]],
  ['未知', []],
])('"%s" finds computers by what their cards say', (query, found) => {
  // Only the server has a region, which is why "香港" finds it alone.
  const nodeOf = (device: string) => (device === 'b' ? '中国香港' : undefined)
  expect(searchHosts([mac, server], query, nodeOf, (text) => text)).toEqual(found)
})
