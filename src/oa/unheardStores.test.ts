/*
 * Checks two rules that the stores share. News, a restored link or a return to the page may cause
 * requests only while a store has a subscriber, and a failure stays readable while the store asks
 * again. Each case opens one store from the table over a fresh test office, subscribes, lets the
 * first load finish and only then sends the news.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { settled } from '#platform/manualClock.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { AnnouncementBoard } from './announcements/AnnouncementBoard.ts'
import { ApprovalInbox } from './approvals/centre/ApprovalInbox.ts'
import { OpenApproval } from './approvals/detail/OpenApproval.ts'
import { Clocking } from './attendance/clock/Clocking.ts'
import { AttendanceGroups } from './attendance/groups/AttendanceGroups.ts'
import { LegacyMonth } from './attendance/legacy/LegacyMonth.ts'
import { DailyReports } from './attendance/statistics/DailyReports.ts'
import { LeaveQuotas } from './attendance/statistics/LeaveQuotas.ts'
import { Joining } from './hub/Joining.ts'
import type { Organisation } from './Organisation.ts'
import { Payroll } from './payslips/Payroll.ts'
import { Recipients } from './reports/Recipients.ts'
import { ReportDesk } from './reports/ReportDesk.ts'
import { testOffice } from './testOffice.ts'

/**
 * One target serves as both document and window, so a single dispatch reaches listeners on either.
 */
const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })

beforeAll(() => {
  vi.stubGlobal('document', page)
  vi.stubGlobal('window', page)
})

/** What waits a while before it asks has nobody left to ask for. */
afterEach(endGeneration)

interface Followed {
  subscribe: (listener: () => void) => () => void
}

/**
 * Functions rather than stores, so that each test opens its own over its own office; the second
 * test picks from them by key, and its names must match these.
 */
const stores: Record<string, (organisation: Organisation) => Followed> = {
  contacts: ({ ctl }) => contactsFor(ctl),
  colleagues: ({ ctl }) => rosterFor(ctl),
  organisations: ({ ctl }) => oaOrgStoreFor(ctl),
  'ways into one': ({ signIn }) => new Joining(signIn),
  'an organisation': (organisation) => organisation,
  approvals: (organisation) => new ApprovalInbox(organisation),
  'an approval': (organisation) => new OpenApproval(organisation, 'a1'),
  announcements: (organisation) => new AnnouncementBoard(organisation),
  reports: (organisation) => new ReportDesk(organisation),
  'who gets them': (organisation) => new Recipients(organisation),
  payslips: (organisation) => new Payroll(organisation, () => {}),
  'a working day': (organisation) => new Clocking(organisation),
  'groups of attendance': (organisation) => new AttendanceGroups(organisation),
  'days of attendance': (organisation) =>
    new DailyReports(organisation, { month: '2026-05', day: '', member: 'me' }),
  'punches at an older relay': (organisation) => new LegacyMonth(organisation, false),
  leave: (organisation) => new LeaveQuotas(organisation, true),
}

/**
 * An answer may lead to further requests, so one settled() isn't enough; 20 in a row let such
 * chains run out.
 */
const rest = async () => {
  for (let turns = 0; turns < 20; turns++) await settled()
}

test.each(Object.entries(stores))(
  'news of %s lead to requests only while somebody reads them',
  async (_, open) => {
    const office = testOffice({ myRole: 'owner' }, { 'GET /app/oa/orgs/o1/report-prefs': 503 })
    const asked = vi.spyOn(globalThis, 'fetch')
    const requestsForNews = async () => {
      // Forgets the requests of the first load and of earlier rounds, so the result counts this
      // round alone.
      asked.mockClear()
      office.tellIm({ event: 'friend' })
      // The id must be the one testOffice gives its organisation, or the news would concern
      // another.
      for (const event of ['org', 'notice', 'payslip', 'report']) office.tellOa({ event, org: 'o1' })
      office.tellColleagues()
      office.restoreLink()
      office.tellStatus('online')
      for (const event of ['visibilitychange', 'focus']) page.dispatchEvent(new Event(event))
      await rest()
      return asked.mock.calls.length
    }
    const stop = open(office.organisation).subscribe(() => {})
    await rest()
    // Without this check the 0 below would prove little: the same news has to lead to requests
    // while somebody listens.
    expect(await requestsForNews()).toBeGreaterThan(0)
    stop()
    expect(await requestsForNews()).toBe(0)
  },
)

test.each(['a working day', 'an approval', 'days of attendance', 'punches at an older relay'])(
  'why %s can’t be read stays in sight while it is asked for again',
  async (name) => {
    // No answers are given for what these stores read, so their first load ends in an error.
    const office = testOffice({})
    const store = stores[name]!(office.organisation) as Followed & { snapshot(): { error: string } }
    // Gathers each different error seen at any notification, so even a brief change leaves a
    // trace.
    const errors = new Set<string>()
    const stop = store.subscribe(() => errors.add(store.snapshot().error))
    await rest()
    const { error } = store.snapshot()
    // Drops what was seen during the first load, where an empty error is to be expected.
    errors.clear()
    office.restoreLink()
    office.tellStatus('online')
    await rest()
    expect(error).not.toBe('')
    // If the error were cleared during the retry, '' would stand here as a second entry; if the
    // store told nobody anything, the list would be empty. Both fail.
    expect([...errors]).toEqual([error])
    stop()
  },
)
