/*
 * Pins down upper limits that are enforced across the app. Each row names a limit, gives the
 * largest amount that passes, and has a function that feeds an input of a given size to the real
 * check and turns its answer, be it an error, a text, undefined or ok, into a boolean. The helpers
 * in front of each table build inputs that are in order apart from their size. The first table is
 * about what is made in the app, the second about what reaches it from outside.
 */
import { expect, test, vi } from 'vitest'
import { checkImageBatch } from '#media/picker/options/sizeChecks.ts'
import { validateRuntimeAuthorization } from '#miniapps/records/authorization.ts'
import { validateNetworkRequest } from '#miniapps/records/networkRequest.ts'
import { isTooLong } from '#moments/compose/Composing.ts'
import { mergeMomentPicks } from '#moments/compose/mergeMomentPicks.ts'
import type { MomentPick } from '#moments/queue/picks.ts'
import { announcementProblem } from '#oa/announcements/AnnouncementBoard.ts'
import { type ApprovalTypeDraft, toTypeDraft, validateTypeDraft } from '#oa/approvals/designer/typeDraft.ts'
import type { FieldDraft } from '#oa/approvals/form/fieldDrafts.ts'
import { readPendingFieldPunch } from '#oa/attendance/field/pendingFieldPunch.ts'
import { withDepartment } from '#oa/attendance/groups/attendanceForm.ts'
import { parseNextDayGrace } from '#oa/attendance/rules/nextDayGrace.ts'
import { parseLeaveDisplay } from '#oa/attendance/statistics/leaveQuota.ts'
import { Recipients } from '#oa/reports/Recipients.ts'
import { isWritten } from '#oa/reports/reportDraft.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { validateIceOffer } from '#remote/desktop/protocol/iceOffer.ts'
import { readOpenedRemoteDesktop } from '#remote/desktop/protocol/remoteDesktop.ts'
import { isCallRead } from '#shared/calls/callNotices.ts'
import { parseOutboundCallProposal } from '#shared/calls/proposal.ts'
import { normalizeRelativePath } from '#shared/files/paths.ts'
import { imageBatchMarkers } from '#shared/im/fileBodies.ts'
import { isValidDissolveDays } from '#shared/im/groups.ts'
import { readQuote } from '#shared/im/quotes.ts'
import { validateLaunchParams } from '#shared/miniapps/launchParams.ts'
import { isSearchableQuery } from '#shared/names/query.ts'
import { attendanceRoute } from '#shared/office/attendanceNotice.ts'
import type { OaMember } from '#shared/office/members.ts'
import { knownRows } from '#shared/sync/listSync.ts'
import { parseLocationSegments } from '#shared/text/locationBlocks.ts'
import { quoteProblem } from '#ui/selection/limits.ts'
import { StagedAttachments } from '#workbench/tasks/parts/StagedAttachments.ts'

const many = <Row>(count: number, make: (at: number) => Row) =>
  Array.from({ length: count }, (_, at) => make(at))
/**
 * The names are all different, '0', '1' and '2' for a count of 3, so a check that drops duplicates
 * would still see the full count.
 */
const names = (count: number) => many(count, String)
const letters = (count: number) => 'a'.repeat(count)

/**
 * For checks that refuse by throwing. What they return is ignored, so a check that answers false
 * would count as accepting.
 */
const isAccepted = (check: () => unknown) => {
  try {
    check()
    return true
  } catch {
    return false
  }
}

/**
 * Adds in two goes, so the limit has to hold for the sum and not just for one call. For 6 files
 * that is 5 and then 1: the last one must not be staged, which leaves a length other than 6.
 */
function staged(kind: 'file' | 'image', count: number) {
  const file = () => ({ name: 'a', kind, release() {}, upload: async () => '' })
  const attachments = new StagedAttachments({ files: { file, gallery: async () => [] }, tell: vi.fn() })
  for (const some of [count - 1, 1]) attachments.add(many(some, () => new File([], 'a')))
  return attachments.snapshot().staged.length === count
}

const photos = (count: number) => many(count, () => ({ kind: 'image' }) as MomentPick)
const pictures = (count: number) => many(count, () => ({ dataBase64: 'AAAA' }))
/**
 * Everybody is in the department 'd' that the table passes to withDepartment, so nobody drops out
 * for being in another one.
 */
const department = (count: number) =>
  many(count, (at) => ({ username: `${at}`, deptId: 'd' }) as unknown as OaMember)
/**
 * Hours start at 10 to keep two digits, and rise from tier to tier: 11 tiers run from 10:00 to
 * 20:00, all of them real times of a day.
 */
const tiers = (count: number) =>
  many(count, (at) => ({ checkoutAt: `${at + 10}:00`, latestArrival: '09:00' }))

function mayGetReport(count: number) {
  const recipients = new Recipients({ ask: async () => undefined, path: '', ctl: {} as never })
  recipients.choose(names(count))
  return recipients.snapshot().chosen?.length === count
}

/**
 * An empty text from validateTypeDraft means that there is no problem. The name is filled in here,
 * so a row only has to pass the part that it measures.
 */
const canSave = (draft: Partial<ApprovalTypeDraft>) =>
  validateTypeDraft({ ...toTypeDraft(), name: 'a', ...draft }, true) === ''
/**
 * The id is part of the key, so 21 fields get the keys k0 to k20 and can't fail as duplicates.
 * What is in more comes last and replaces the defaults.
 */
const field = (more: Partial<FieldDraft> = {}, id = 0): FieldDraft => ({
  ...{ id, key: `k${id}`, label: 'a', kind: 'text', required: false, optionsText: '' },
  ...more,
})
const canHave = (more: Partial<FieldDraft>) => canSave({ fields: [field(more)] })
const step = (people: number) => ({ id: 0, approvers: names(people), mode: 'all' as const })

// A quote in a chat is measured against the 120 that is passed in, one for an assistant against
// the default of quoteProblem, which has to be 200. Likewise the second argument of
// checkImageBatch raises the limit from 5 to 99.
test.each<[string, number, (count: number) => boolean]>([
  ['pictures beside a task', 99, (count) => staged('image', count)],
  ['files beside a task', 5, (count) => staged('file', count)],
  ['pictures of a moment', 9, (count) => !mergeMomentPicks([], photos(count)).note],
  ['letters of a moment', 2000, (count) => !isTooLong(letters(count))],
  ['pictures for an assistant', 5, (count) => isAccepted(() => checkImageBatch(pictures(count)))],
  ['original pictures for it', 99, (count) => isAccepted(() => checkImageBatch(pictures(count), true))],
  ['letters of a quote in a chat', 120, (count) => !quoteProblem(letters(count), 120)],
  ['letters of a quote for an assistant', 200, (count) => !quoteProblem(letters(count))],
  ['letters of a title', 64, (count) => !announcementProblem({ title: letters(count), body: 'a' })],
  ['letters of an announcement', 8000, (count) => !announcementProblem({ title: 'a', body: letters(count) })],
  ['letters of a report’s title', 64, (count) => isWritten({ title: letters(count), body: 'a' })],
  ['letters of a report', 12_000, (count) => isWritten({ title: '', body: letters(count) })],
  ['people who are told of it', 20, mayGetReport],
  ['letters of an approval’s name', 24, (count) => canSave({ name: letters(count) })],
  ['fields of an approval', 20, (count) => canSave({ fields: many(count, (at) => field({}, at)) })],
  ['letters of a field', 32, (count) => canHave({ label: letters(count) })],
  ['choices of a field', 20, (count) => canHave({ kind: 'select', optionsText: names(count).join('、') })],
  ['rows of a group', 20, (count) => canHave({ kind: 'group', fields: [field()], maxItems: count })],
  ['steps of an approval', 10, (count) => canSave({ steps: many(count, () => step(1)) })],
  ['people of a step', 20, (count) => canSave({ steps: [step(count)] })],
  ['people who get a copy', 20, (count) => canSave({ cc: names(count) })],
  ['people of an attendance group', 200, (count) => Boolean(withDepartment([], department(count), 'd'))],
  [
    'hours of a day of leave',
    168,
    (hoursPerDay) => Boolean(parseLeaveDisplay({ hoursPerDay, canManage: true })),
  ],
  ['days until a group dissolves', 365, isValidDissolveDays],
  ['letters that are searched for', 64, (count) => isSearchableQuery(letters(count))],
  [
    'tiers of the grace for the next day',
    10,
    (count) =>
      isAccepted(() => parseNextDayGrace({ enabled: true, restDayPolicy: 'discard', tiers: tiers(count) })),
  ],
])('%s: %i and no more', (_, most, passes) => {
  expect([passes(most), passes(most + 1)]).toEqual([true, false])
})

const call = { calleeName: 'a', number: '10086', opening: 'a', task: 'a' }
/**
 * The text serves both as the excerpt and as the selected part, which have different limits. With
 * 121 letters only selectedText has to go; the quote itself must still be read, up to 4096
 * letters.
 */
const quote = (excerpt: string) => readQuote({ seq: 1, sender: 'a', excerpt, selectedText: excerpt })

const punch = { source: 'mobile', mode: 'field', kind: 'in', requestId: 'request-1', approvalId: '' }
function isKeptPunch(photos: readonly string[]) {
  const request = { ...punch, geo: { lat: 30, lng: 120 }, photos }
  return isAccepted(() => readPendingFieldPunch('key', memoryKeyValue({ key: JSON.stringify(request) })))
}

/**
 * JSON allows spaces after it, so they bring the body to an exact length. For 4096 there are 20
 * characters of JSON, 4075 spaces and the line break. A block that is too long has to come back as
 * some other type of segment.
 */
function isPlace(length: number) {
  const body = `${JSON.stringify({ lat: 30, lng: 120 }).padEnd(length - 1)}\n`
  return parseLocationSegments(`\`\`\`tovra-location\n${body}\`\`\``)[0]!.type === 'location'
}

/**
 * Valid as it stands, and a row replaces one entry at a time. issuedAt is 1, so the row for the
 * time sets expiresAt to 1 + count: 60,001 still passes, 60,002 does not.
 */
const permission = {
  ...{ schemaVersion: 1, mode: 'client-direct', revision: 1, issuedAt: 1, expiresAt: 2 },
  ...{ appId: 'lunch-at-noon', versionId: 'version-1', launchId: 'launch-01', permissions: ['network'] },
  ...{ networkOrigins: ['https://a.cn'], protectedHosts: ['b.cn'], protectedAddresses: ['8.8.8.8'] },
}
const mayRun = (more: object) => validateRuntimeAuthorization({ ...permission, ...more }).ok
/**
 * These 13 characters count towards the length of an address: for 2048, padEnd adds 2035.
 */
const address = 'https://a.cn/'
const mayAsk = (more: object) => validateNetworkRequest({ url: address, method: 'POST', ...more }).ok

const way = { relayNode: 'cn', relayAvailable: false, iceServers: [] }
const isWay = (more: object) => validateIceOffer({ ...way, ...more }) !== undefined
/**
 * Takes the number of addresses for each server. The row for all addresses asks for 4, 4, 4, 2 and
 * count - 14: the last is 2 for 16 and 3 for 17, so neither the limit of 4 for one server nor that
 * of 8 servers is touched, and only the sum can be refused.
 */
const servers = (...addresses: number[]) => ({
  iceServers: addresses.map((count) => ({ urls: many(count, (at) => `stun:${at}.example.org`) })),
})
const screens = (count: number) => many(count, (at) => ({ id: `${at}`, name: 'a', width: 1, height: 1 }))

// The row for the bytes of a start takes off the 8 characters of JSON around the letters, so 2048
// leaves 2040 of them. The letters are ASCII, which makes characters and bytes equal in number.
test.each<[string, number, (count: number) => boolean]>([
  [
    'calls of a proposal',
    5,
    (count) => Boolean(parseOutboundCallProposal({ calls: many(count, () => call) })),
  ],
  ['pictures that belong together', 999, (count) => Boolean(imageBatchMarkers(count, 'batch')[0])],
  ['letters of a quoted message', 4096, (count) => Boolean(quote(letters(count)))],
  ['letters of a quoted part', 120, (count) => Boolean(quote(letters(count))?.selectedText)],
  [
    'calls that were read',
    4096,
    (count) => isCallRead({ type: 'call-read', sessionId: 'a', callIds: names(count) }),
  ],
  ['photos of a punch', 5, (count) => isKeptPunch(names(count))],
  ['letters of a place', 4096, isPlace],
  ['rows of a list', 1024, (count) => Boolean(knownRows(names(count).map((id) => ({ id }))))],
  ['letters of a path', 4096, (count) => Boolean(normalizeRelativePath(letters(count)))],
  ['letters of an id', 200, (count) => isAccepted(() => attendanceRoute(letters(count), '2026-07-03'))],
  ['milliseconds of a permission', 60_000, (count) => mayRun({ expiresAt: 1 + count })],
  [
    'origins of a small app',
    8,
    (count) => mayRun({ networkOrigins: names(count).map((at) => `https://a${at}.cn`) }),
  ],
  [
    'hosts out of its reach',
    64,
    (count) => mayRun({ protectedHosts: names(count).map((at) => `b${at}.cn`) }),
  ],
  ['letters of its addresses', 2048, (count) => mayAsk({ url: address.padEnd(count, 'a') })],
  ['bytes of its requests', 32_768, (count) => mayAsk({ body: letters(count) })],
  [
    'keys that it starts with',
    32,
    (count) => validateLaunchParams(Object.fromEntries(many(count, (at) => [`k${at}`, 1]))).ok,
  ],
  [
    'bytes that it starts with',
    2048,
    (count) => validateLaunchParams({ a: letters(count - '{"a":""}'.length) }).ok,
  ],
  ['servers on the way to a computer', 8, (count) => isWay(servers(...many(count, () => 1)))],
  ['addresses of one of them', 4, (count) => isWay(servers(count))],
  ['addresses of all', 16, (count) => isWay(servers(4, 4, 4, 2, count - 14))],
  [
    'screens of a computer',
    32,
    (count) => Boolean(readOpenedRemoteDesktop({ ...way, displays: screens(count) })),
  ],
])('from outside come %s: %i and no more', (_, most, passes) => {
  expect([passes(most), passes(most + 1)]).toEqual([true, false])
})
