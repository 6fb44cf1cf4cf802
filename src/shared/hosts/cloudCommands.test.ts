/*
 * Runs isCloudCommandAllowed over two tables: commands that it must take and commands that it must
 * refuse. The shared parameters are valid ones, so many refused rows are an accepted command with
 * one detail changed, and that detail is the rule under test.
 */
import { expect, test } from 'vitest'
import { isCloudCommandAllowed } from './cloudCommands.ts'

/**
 * Its third group starts with 4 and its fourth with 8, as uuidPattern demands of a version and a
 * variant.
 */
const uuid = '3f2b8c1e-9d4a-4c7b-8e21-5a6f0b9c7d13'
const bytes = new Uint8Array(1)
const code = { world: 'code', sessionId: 's-1' }
const main = { world: 'workspace', sessionId: 'workspace-main' }
/**
 * This method names its session by id, not by sessionId. Index 0 is the lowest that passes.
 */
const block = { world: 'workspace', id: 's-1', messageId: 'm-1', index: 0 }

// A row without params leaves the key out of the command, which then counts as having empty ones.
// The last row shows that a routing field counts only when it has a value: nodeId set to undefined
// is still accepted.
test.each<[string, Record<string, unknown>?, Record<string, unknown>?]>([
  ['system.info'],
  ['attention.list'],
  ['attention.list', { world: 'workspace' }],
  ['http.request', {}],
  ['agent.run', main],
  ['call.lease', main],
  ['call.lease', code],
  ['fs.writeChunk', {}, { binaryBody: bytes }],
  ['colleagues.migration', { world: 'code', action: 'begin', colleagueId: uuid }],
  ['colleagues.mobility', { world: 'code', action: 'migration.start' }],
  ['agent.subscribe', { ...code, colleagueId: uuid }],
  ['colleagues.activity', { ...code, id: uuid }],
  ['skills.install', { world: 'code', worlds: ['code', 'workspace'] }],
  ['sessions.lastTexts', { world: 'code', ids: Array(100).fill('s-1') }],
  ['sessions.block', block],
  ['browser.viewer.open', { ...code, generation: 2 }],
  ['browser.viewer.open', { world: 'workspace', sessionId: 'cron:nightly' }],
  ['system.info', { nodeId: undefined }],
])('the cloud takes %s with %j', (method, params, more) =>
  expect(isCloudCommandAllowed({ id: 'c-1', method, ...(params && { params }), ...more })).toBe(true),
)

// Several rows sit just past a limit: an id of 101 characters, 101 session ids where 100 pass,
// index -1 below 0. Others fail by their world: memory.clear must name the workspace world, so
// empty parameters are refused as well as the code world. Params of null are refused although
// absent ones pass, since a default replaces undefined only.
test.each<[string, unknown, Record<string, unknown>?]>([
  ['system.info', {}, { id: 'a'.repeat(101) }],
  ['system.info', {}, { extra: 1 }],
  ['system.info', []],
  ['system.info', null],
  ['system.info', { world: 'phone-control' }],
  ['system.info', { scope: 'phone' }],
  ['system.info', { hostDeviceId: 'd' }],
  ['system.info', { nodeId: 'cn' }],
  ['system.info', { generation: 1 }],
  ['unknown.method', {}],
  ['agent.run', { world: 'workspace', sessionId: 'wsphone-1' }],
  ['agent.run', { sessionId: 's-1' }],
  ['sessions.get', { world: 'workspace', id: 'wsphone-1' }],
  ['sessions.fork', { world: 'workspace', sourceId: 'wsphone-1' }],
  ['fs.write', {}, { binaryBody: bytes }],
  ['fs.writeChunk', {}, { binaryBody: [1] }],
  ['call.lease', { sessionId: 's-1' }],
  ['call.lease', { world: 'workspace', sessionId: 'wsar-1' }],
  ['agent.run', { ...main, sessionId: 'cron:nightly', callMode: true }],
  ['agent.subscribe', { ...main, colleagueId: uuid }],
  ['agent.subscribe', { ...code, colleagueId: 'c' }],
  ['agent.run', { ...code, colleagueId: uuid }],
  ['agent.run', { world: 'code', sessionId: 'workspace-main' }],
  ['sessions.get', { world: 'code', id: 'workspace-main' }],
  ['sessions.lastTexts', { world: 'code', ids: Array(101).fill('s-1') }],
  ['sessions.block', { ...block, world: undefined }],
  ['sessions.block', { ...block, index: -1 }],
  ['sessions.block', { ...block, messageId: '' }],
  ['http.request', { world: 'code' }],
  ['memory.clear', { world: 'code' }],
  ['memory.clear', {}],
  ['sessions.search', {}],
  ['skills.install', { world: 'code', worlds: ['workspace'] }],
  ['skills.install', { world: 'code', worlds: ['code', 'code'] }],
  ['skills.install', { world: 'code' }],
  ['skills.listPackages', { world: 'code' }],
  ['colleagues.skills', { world: 'code', id: 'c' }],
  ['colleagues.mobility', { world: 'code', action: 'begin' }],
  ['colleagues.list', { world: 'workspace' }],
  ['browser.viewer.open', { sessionId: 's-1' }],
])('the cloud refuses %s with %j %j', (method, params, more) =>
  expect(isCloudCommandAllowed({ id: 'c-1', method, params, ...more })).toBe(false),
)
