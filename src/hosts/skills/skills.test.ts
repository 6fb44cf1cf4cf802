/*
 * Checks which world of a device is shown, how raw replies become listings and rows, and how
 * SkillsOfHost behaves when answers come late, fail or never arrive. The first tests call pure
 * functions on small fixtures. The later ones build a fresh computer() each, whose mocked
 * controller methods they override, often with a promise that is settled by hand to fix the order
 * of events. The toast mock is shared by the whole file, so a test that counts its calls must
 * clear it first.
 */
import { expect, test, vi } from 'vitest'
import type { CloudHostRow } from '#relay/cloud/discovery.ts'
import { HostReplyError, UnconfirmedError } from '#relay/errors.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { showToast } from '#ui/layers/toast.ts'
import { SkillsOfHost } from './SkillsOfHost.ts'
import {
  defaultSkillDevice,
  type SkillHosts,
  type SkillWish,
  skillHostChoices,
  skillPlace,
  skillPlaceKey,
} from './skillPlace.ts'
import { readSkillsListing, readStoreCatalogue } from './skillRecords.ts'
import { groupSkillRows, storeInstallState } from './skillRows.ts'

// Vitest hoists this above the imports, so SkillsOfHost is loaded with the stub in place.
vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

const cloud: CloudIdentity = {
  kind: 'cloud-nimbra',
  workspaceId: 'w',
  hostDeviceId: 'cloud-w',
  generation: 2,
}
/**
 * Both online and cloudCodeSkills: 1 are needed for the row to count as a module with code skills.
 */
const moduleRow: CloudHostRow = {
  device: 'cloud-w',
  name: '云 Nimbra',
  online: true,
  cloudGeneration: 2,
  cloudCodeSkills: 1,
}
const pc = { device: 'pc', name: '书房', online: true }

/**
 * The base that each case spreads its own hosts over: one online computer and nothing in the
 * cloud.
 */
const none: SkillHosts = {
  hosts: [pc],
  moduleHosts: [],
  cloudAssistTargets: [],
  moduleIdentity: () => undefined,
  host: undefined,
}
/**
 * The row alone isn't enough: without an identity from moduleIdentity the place would have no code
 * world.
 */
const withCode = { moduleHosts: [moduleRow], moduleIdentity: () => cloud }
const withWorkspace = { cloudAssistTargets: [cloud] }
/**
 * Expected when code is shown without an identity although the device has an online module row;
 * with no such row it is the text below.
 */
const upgrade = '请升级云 Nimbra 以管理代码技能。'
const away = '云 Nimbra 暂时不可用，请重新连接后重试。'
const offline = '所选电脑已离线，请连接后重试。'

// Each case gives its name, what differs from the base, the device, the wish, and the outcome as
// "world forced trouble" with absent parts left out. Take the assistant without code skills:
// identities holds workspace alone, and code was neither named nor picked for this device, so the
// world becomes workspace, which differs from the wish and is therefore forced.
test.each<[string, Partial<SkillHosts>, string, SkillWish, string]>([
  ['a computer shows the world that was asked for', {}, 'pc', { world: 'code' }, 'code'],
  [
    'as the user chose it',
    {},
    'pc',
    { world: 'code', picked: { device: 'pc', world: 'workspace' } },
    'workspace',
  ],
  [
    'but not as chosen for another',
    {},
    'pc',
    { world: 'code', picked: { device: 'x', world: 'workspace' } },
    'code',
  ],
  ['one that is offline says so', { hosts: [] }, 'pc', { world: 'code' }, `code ${offline}`],
  [
    'a cloud assistant with both worlds shows either',
    { ...withCode, ...withWorkspace },
    'cloud-w',
    { world: 'code' },
    'code',
  ],
  [
    'one without code skills shows those of the assistant',
    withWorkspace,
    'cloud-w',
    { world: 'code' },
    'workspace forced',
  ],
  [
    'unless code was asked of it',
    { ...withWorkspace, moduleHosts: [{ ...moduleRow, cloudCodeSkills: undefined }] },
    'cloud-w',
    { world: 'code', hostDevice: 'cloud-w' },
    `code ${upgrade}`,
  ],
  [
    'or chosen for it',
    withWorkspace,
    'cloud-w',
    { world: 'workspace', picked: { device: 'cloud-w', world: 'code' } },
    `code ${away}`,
  ],
  ['one with code skills only shows these', withCode, 'cloud-w', { world: 'workspace' }, 'code forced'],
  [
    'unless the assistant was asked of it',
    withCode,
    'cloud-w',
    { world: 'workspace', hostDevice: 'cloud-w' },
    `workspace ${away}`,
  ],
  ['one that is gone has neither', {}, 'cloud-w', { world: 'workspace' }, `workspace ${away}`],
  [
    'code skills of another generation don’t count',
    { ...withCode, ...withWorkspace, moduleIdentity: () => ({ ...cloud, generation: 3 }) },
    'cloud-w',
    { world: 'code' },
    'workspace forced',
  ],
  [
    'a conversation with an assistant shows its skills, however the assistant was found',
    { ...withCode, bound: { identity: cloud, isCurrent: true } },
    'cloud-w',
    { world: 'workspace', hostDevice: 'cloud-w' },
    'workspace',
  ],
  [
    'on a page about one assistant another generation of it is none',
    { ...withWorkspace, bound: { identity: { ...cloud, generation: 1 }, isCurrent: true } },
    'cloud-w',
    { world: 'workspace' },
    `workspace ${away}`,
  ],
])('%s', (_, hosts, device, wish, outcome) => {
  const { world, isForced, trouble } = skillPlace({ ...none, ...hosts }, device, wish)
  // Since the whole string is compared, a case that expects just "code" also proves that nothing
  // was forced and that there is no trouble.
  expect([world, isForced && 'forced', trouble].filter(Boolean).join(' ')).toBe(outcome)
})

test('computers come first among the choices, each assistant in the cloud once', () => {
  const ctl = {
    ...none,
    ...withCode,
    ...withWorkspace,
    hosts: [
      { ...pc, online: false },
      { ...pc, device: 'b' },
    ],
  }
  // The offline computer drops out, and cloud-w, which is both an assistant target and a code
  // module, is merged into one choice.
  expect(skillHostChoices(ctl, '云').map(({ device }) => device)).toEqual(['b', 'cloud-w'])
  // With no bound assistant and no selected computer, the first online computer wins over the
  // cloud.
  expect(defaultSkillDevice(ctl)).toBe('b')
  // Here there are no assistant targets either, so the search falls through to the last resort,
  // the code modules.
  expect(defaultSkillDevice({ ...none, ...withCode, hosts: [] })).toBe('cloud-w')
  expect(defaultSkillDevice({ ...none, hosts: [] })).toBeUndefined()
})

/**
 * These have no worlds, so reading them falls back to workspace. An empty enabledWorlds is kept as
 * it is, so just the first is switched on.
 */
const receipts = ['a', 'B', 'c'].map((name, at) => ({
  name,
  group: 'Receipts',
  groupLabel: '票据',
  enabledWorlds: at ? [] : ['workspace'],
}))
/**
 * The nameless record and the 7 are dropped, which leaves four skills. The store's names differ in
 * case from the skills' on purpose, as matching ignores case. "gone" records an installation whose
 * skill x isn't on the computer.
 */
const listing = readSkillsListing({
  skills: [...receipts, { name: 'both', worlds: ['code', 'workspace'], builtin: true }, { worlds: [] }, 7],
  storeInstalls: { store: { version: '1', skills: ['A', 'b', 'C'] }, gone: { version: '1', skills: ['x'] } },
})

test('skills of a group are one row, which says how many of them are on', () => {
  const [group, both] = groupSkillRows(listing, 'workspace')
  // One of the three members is on, hence "some"; all three names are in the store's record, hence
  // isFromStore.
  expect(group).toMatchObject({ label: '票据', enabled: 'some', isFromStore: true, isBuiltin: false })
  // It gave no enabledWorlds, so it counts as on in each of its worlds.
  expect(both).toMatchObject({ label: 'both', enabled: 'all', isFromStore: false, isBuiltin: true })
  expect(groupSkillRows(listing, 'code').map(({ label }) => label)).toEqual(['both'])
  const stateOf = (id: string, version: string, world: 'code' | 'workspace' = 'workspace') =>
    storeInstallState({ id, version }, listing, world)
  // The third is "none" although the version matches, because the skills of that installation
  // serve workspace and not code.
  expect([stateOf('store', '1'), stateOf('store', '2'), stateOf('store', '1', 'code')]).toEqual([
    'installed',
    'update',
    'none',
  ])
  // A record without its skill counts as little as no record at all.
  expect([stateOf('gone', '1'), stateOf('new', '1')]).toEqual(['none', 'none'])
})

test('the store shows what can be installed in a world', () => {
  const entry = { id: 'a', name: 'A', version: '1', worlds: ['code'], url: 'https://store/a' }
  // Entry c has all it needs but serves the other world, so it is left out for code.
  const reply = {
    skills: [entry, { ...entry, id: 'b', url: '' }, { ...entry, id: 'c', worlds: ['workspace'] }],
  }
  expect(readStoreCatalogue(reply, 'code').map(({ id }) => id)).toEqual(['a'])
  expect(readStoreCatalogue(null, 'code')).toEqual([])
})

/** A computer with the skills of above, on which each test decides what happens. */
function computer() {
  const raw = { skills: receipts, storeInstalls: {} }
  const reach = testReach()
  // The defaults let everything succeed; a test overrides single calls with the Once variants,
  // after which these defaults apply again.
  const ctl = {
    ...reach.ctl,
    skillsList: vi.fn(async (): Promise<unknown> => raw),
    skillsSetEnabled: vi.fn(async () => {}),
    skillsDelete: vi.fn(async (_: string): Promise<unknown> => 'deleted'),
    skillsInstall: vi.fn(async (): Promise<unknown> => [{ name: 'a' }]),
    command: vi.fn(async (): Promise<unknown> => ({ skills: [] })),
  }
  const skills = new SkillsOfHost(ctl as unknown as MultiNodeController)
  // The device is put among the hosts as online, so the place has no trouble.
  const place = (device: string) =>
    skillPlace({ ...none, hosts: [{ ...pc, device }] }, device, { world: 'workspace' })
  // Waits for the store's answer or its error, so it also returns when the catalogue was made to
  // fail.
  const show = async (device: string) => {
    skills.show(place(device), 'ann')
    await vi.waitFor(() =>
      expect(skills.snapshot().catalogue ?? skills.snapshot().catalogueError).toBeDefined(),
    )
  }
  // Needs a loaded workspace listing, so show must have come first. The default skills share one
  // group and thus make one row.
  const row = () => groupSkillRows(skills.snapshot().listings!.workspace!, 'workspace')[0]!
  return { ctl, skills, show, row, place, go: reach.go }
}

test('a change goes on, and tells how it ended, while the skills are read anew', async () => {
  const { ctl, skills, show, row } = computer()
  await show('pc')
  let answer = (_: unknown) => {}
  // Holds back the first of the three deletions, so the whole change stays under way until answer
  // is called; the other two get the default.
  ctl.skillsDelete.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  const deleting = skills.delete(row())
  const { busy } = skills.snapshot()
  // Reads the skills in the middle of the deletion; busy must survive the new snapshot.
  await skills.load()
  expect(skills.snapshot().busy).toBe(busy)
  answer('official')
  expect(await deleting).toBe(true)
  expect(skills.snapshot()).toMatchObject({ busy: undefined, note: expect.any(String) })
})

test('whoever leaves during an installation and returns finds it under way, and then done', async () => {
  const { ctl, skills, show, place } = computer()
  await show('pc')
  let answer = (_: unknown) => {}
  // The promise is built right here, so answer is already the real resolve before the installation
  // starts.
  ctl.skillsInstall.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const entry = { id: 'a', name: '票据', version: '2', description: '', worlds: [], url: 'https://a.cn/a' }
  const installing = skills.install(entry, ['code'], '书房')
  skills.leave()

  // A second instance over the same controller stands for the page being opened again.
  const next = new SkillsOfHost(ctl as unknown as MultiNodeController)
  next.show(place('pc'), 'ann')
  expect(next.snapshot().busy).toBe('a')
  // Refused while the first run is under way; the call count at the end confirms that the computer
  // was asked once.
  expect(await next.install(entry, ['code'], '书房')).toBe(false)
  // Set before the answer is given, so that the reading that follows finds one skill instead of
  // the default three.
  ctl.skillsList.mockResolvedValue({ skills: [{ name: 'a' }], storeInstalls: {} })
  answer([{ name: 'a' }])
  await installing
  await vi.waitFor(() => expect(next.snapshot().listings?.workspace?.skills).toHaveLength(1))
  expect(next.snapshot().busy).toBeUndefined()
  expect(ctl.skillsInstall).toHaveBeenCalledOnce()
})

test('after an installation without an answer the computer says what it has', async () => {
  const { ctl, skills, show, go } = computer()
  await show('pc')
  ctl.skillsInstall.mockRejectedValueOnce(new UnconfirmedError('电脑端无响应'))
  const entry = { id: 'a', name: '票据', version: '2', description: '', worlds: [], url: 'https://a.cn/a' }
  expect(await skills.install(entry, ['code'], '书房')).toBe(false)
  expect(skills.snapshot().note).toBe('电脑端无响应')
  // One reading comes from show, the other from the installation that ended without an answer.
  expect(ctl.skillsList).toHaveBeenCalledTimes(2)
  // Losing and regaining the link clears the note.
  go('no link')
  go('there')
  expect(skills.snapshot().note).toBeUndefined()
})

test('a late answer of one computer isn’t shown for the next', async () => {
  const { ctl, skills, show, place } = computer()
  let answer = (_: unknown) => {}
  // Just the first reading hangs, the one for "slow"; that for "pc" gets the default.
  ctl.skillsList.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  skills.show(place('slow'), 'ann')
  await show('pc')
  const { listings } = skills.snapshot()
  answer({ skills: [], storeInstalls: {} })
  // Lets the pending promise callbacks run first; without this turn the check could pass before
  // the late answer had been handled.
  await new Promise((resolve) => setTimeout(resolve))
  expect(skills.snapshot().listings).toBe(listings)
})

// The answers go to a, B and c in turn. With deleted, missing, deleted the note counts 2 of 3.
// Where a row has a single error, the other two calls fall back to "deleted", yet the note tells
// of the error.
test.each([
  [['deleted', 'deleted', 'deleted'], '已卸载「票据」（3）'],
  [['deleted', 'missing', 'deleted'], '票据:3 个模块里删掉了 2 个,其余是官方内置或已不存在。'],
  [['missing', 'missing', 'missing'], '它已经不在了(可能在电脑上删过)—— 列表已刷新。'],
  [
    [new HostReplyError('Unknown method: skills.delete')],
    '这台电脑的 Pemberlo 版本还不支持在手机上删技能 —— 升级电脑端后再试。',
  ],
  [[new HostReplyError('磁盘已满')], '删除失败:磁盘已满'],
])('a group that is deleted with the answers %s tells so', async (answers, note) => {
  const { ctl, skills, show, row } = computer()
  await show('pc')
  for (const answer of answers)
    ctl.skillsDelete.mockImplementationOnce(async () => {
      if (answer instanceof Error) throw answer
      return answer
    })
  await skills.delete(row())
  // All three are tried in the order of the group, even when the first one fails.
  expect(ctl.skillsDelete.mock.calls.map(([name]) => name)).toEqual(['a', 'B', 'c'])
  expect(skills.snapshot().note).toBe(note)
  // The list is read again after each of these outcomes, failures included.
  expect(ctl.skillsList).toHaveBeenCalledTimes(2)
})

test('what one computer answers is never shown for the next', async () => {
  const { ctl, skills, show, row, place } = computer()
  await show('pc')
  let answer = (_: unknown) => {}
  // Every deletion shares this one promise, so a single answer settles them all.
  ctl.skillsDelete.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const late = skills.delete(row())
  // A second change is turned down while the deletion is pending.
  expect(await skills.switch(row())).toBe(false)
  // The next computer answers without a listing, which shows up as null; skills of the first one
  // would be noticed at once.
  ctl.skillsList.mockResolvedValueOnce(null)
  await show('other')
  answer('deleted')
  await late
  expect(skills.snapshot()).toMatchObject({ key: skillPlaceKey(place('other'), 'ann'), listings: null })
  // The deletion ended after the move to the other computer, so its note must not appear there.
  expect(skills.snapshot().note).toBeUndefined()
})

// The last column holds the toasts expected after leaving: a refusal is told, a missing answer
// isn't.
test.each([
  ['refused', new HostReplyError('磁盘已满'), ['票据: 安装失败: 磁盘已满']],
  ['never answered', new UnconfirmedError('该电脑已离线'), []],
])('an installation that is %s after the page was left', async (_, error, told) => {
  const { ctl, skills, show } = computer()
  await show('pc')
  let refuse = (_: Error) => {}
  ctl.skillsInstall.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)))
  const entry = { id: 'a', name: '票据', version: '2', description: '', worlds: [], url: 'https://a.cn/a' }
  const installing = skills.install(entry, ['code'], '书房')
  skills.leave()
  const toast = vi.mocked(showToast)
  // Drops calls left by earlier tests, which would otherwise be counted below.
  toast.mockClear()
  refuse(error)
  await installing
  expect(toast.mock.calls.map(([text]) => text)).toEqual(told)
})

test('a failing list and a failing store are told apart; an old host has no store', async () => {
  const { ctl, skills, show } = computer()
  ctl.skillsList.mockRejectedValueOnce(new Error('忙'))
  // An unknown method means that the host has no store, so the user is asked to upgrade it rather
  // than shown the raw error.
  ctl.command.mockRejectedValueOnce(new HostReplyError('Unknown method: skills.storeCatalog'))
  await show('pc')
  expect(skills.snapshot()).toMatchObject({
    listingError: '技能加载失败: 忙',
    catalogueError: '请升级所选宿主后再读取技能商店。',
  })
})

test('skills that failed to load with the connection are there once it is back', async () => {
  const { ctl, skills, show, go } = computer()
  // Both failures happen once, so the readings after the reconnection get the defaults.
  ctl.skillsList.mockRejectedValueOnce(new Error('连接已断开'))
  ctl.command.mockRejectedValueOnce(new Error('连接已断开'))
  await show('pc')
  go('no link')
  go('there')
  await vi.waitFor(() => expect(skills.snapshot().listings?.workspace).toBeDefined())
  // An empty array is a catalogue that has loaded; undefined would mean that there is still none.
  await vi.waitFor(() => expect(skills.snapshot().catalogue).toEqual([]))
  expect(skills.snapshot()).toMatchObject({ listingError: undefined, catalogueError: undefined })
})

test('a skill that went while the phone slept is gone once the computer is back', async () => {
  const { ctl, skills, show, go } = computer()
  await show('pc')
  go('no link')
  // Changed while the link is down, so the new state can be learned just by reading again after
  // the return.
  ctl.skillsList.mockResolvedValue({ skills: [], storeInstalls: {} })
  go('there')
  // The three skills from before must give way to the empty list without anyone calling load.
  await vi.waitFor(() => expect(skills.snapshot().listings?.workspace?.skills).toEqual([]))
})
