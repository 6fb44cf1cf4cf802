/*
 * Checks the functions behind the computer list and its maintenance: grouping, version labels, the
 * order of the update rows and the wording of answers. The translator returns its text unchanged,
 * so the expected values are the source texts themselves.
 */
import { expect, test } from 'vitest'
import type { HostRow } from '#relay/socket/frames.ts'
import { isVersionNewer } from '#shared/hosts/versions.ts'
import { groupHostsForList, hostVersionLabel } from './computers.ts'
import { desktopUpdateRows } from './desktopUpdates.ts'
import {
  maintenanceFailure,
  maintenanceOutcome,
  readMaintenanceResult,
  updateOutcome,
} from './maintenance.ts'

const tr = (text: string) => text
/**
 * Online and without a client unless told otherwise. The device id is also the name, so the sort
 * by name can be read from the ids.
 */
const host = (device: string, more: Partial<HostRow> = {}): HostRow => ({
  device,
  name: device,
  online: true,
  ...more,
})
const mac = { client: 'desktop', platform: 'darwin' } as const

test('every computer stands in one group', () => {
  // "cloud-1" is offline and still belongs to the cloud group, which shows that this check comes
  // first.
  const hosts = [
    host('a', mac),
    host('b', { client: 'cli' }),
    host('c', { online: false }),
    host('cloud-1', { online: false }),
  ]
  // For arrays the length is compared too, so a host standing in two groups would fail.
  expect(groupHostsForList(hosts)).toMatchObject({
    cloud: [{ device: 'cloud-1' }],
    computers: [{ device: 'a' }],
    otherHosts: [{ device: 'b' }],
    offline: [{ device: 'c' }],
  })
})

test.each([
  [{ client: 'cli', version: '3.8' }, '命令行 v3.8'],
  [{ version: '3.8' }, 'v3.8'],
  [{ client: 'cli' }, ''],
] as const)('%o is labelled "%s"', (row, label) => expect(hostVersionLabel(row, tr)).toBe(label))

test('what needs an update comes first, what is unknown before what is up to date', () => {
  // "linux" has no channel and "off" is offline, so neither gets a row. The two old ones are both
  // pending, which leaves their order to the name.
  const hosts = [
    host('same', { ...mac, version: '1.10' }),
    host('unknown', mac),
    host('old-b', { ...mac, version: '1.9' }),
    host('old-a', { client: 'cli', version: '1.9' }),
    host('linux', { client: 'desktop', platform: 'linux', version: '1.0' }),
    host('off', { ...mac, online: false }),
  ]
  // 1.10.0 must not count as newer than 1.10, but 1.10 must count as newer than 1.9, which a
  // comparison as text would get wrong.
  const versions = { mac: { version: '1.10.0' }, cli: { version: '1.10' } }
  const rows = desktopUpdateRows(hosts, versions, isVersionNewer)
  expect(rows.map(({ device, state }) => `${device} ${state}`)).toEqual([
    'old-a pending',
    'old-b pending',
    'unknown unknown',
    'same latest',
  ])
  expect(desktopUpdateRows(hosts, null, isVersionNewer).every(({ state }) => state === 'unknown')).toBe(true)
})

// Each case holds the reply, whether it is a success, the full text and the short one. The 7 is no
// list, so it adds no line.
test.each([
  [{ message: '好', restarted: ['a', 'b'] }, true, '好\n已重启:a、b', '已发出'],
  [{}, true, '完成', '已发出'],
  [{ errors: ['a task is running'] }, false, '错误:a task is running', '有任务在跑,稍后再点'],
  [{ errors: ['x', 'y'], skipped: 7 }, false, '错误:x;y', 'x;y'],
])('the answer %o', (reply, ok, text, short) => {
  const result = readMaintenanceResult(reply)
  expect(maintenanceOutcome(result, tr)).toEqual({ ok, text })
  expect(updateOutcome(result, tr)).toEqual({ ok, text: short })
})

// The capitals show that letter case doesn't matter, and the empty message gets the general
// wording.
test.each([
  [new Error('unknown METHOD host.maintenance'), /还不支持远程维护/],
  [new Error('该电脑已离线'), /^该电脑已离线$/],
  [new Error(''), /^失败\(主机可能已重启\/离线\)$/],
])('no answer: %s', (error, text) => expect(maintenanceFailure(error, tr).text).toMatch(text))
