/*
 * Checks that labels and day keys hold at the turn of a year, with the moments written in China's
 * time. The first group sets the phone's zone to Asia/Shanghai and passes "now" in, so the results
 * don't hang on the date of the run. The last group repeats its rows in three far-apart zones and
 * expects one result, because those functions have to keep to China's calendar wherever the phone
 * is. Between them, a case for Berlin covers the days on which the clocks change.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { usageView } from '#account/credits/usage/usageView.ts'
import { sessionTimeLabel } from '#agent/sessions/rows/labels.ts'
import { formatDueTime } from '#im/data/groups/GroupTodos.ts'
import { formatMailTime } from '#mail/reader/mailTexts.ts'
import { meetingRecordName } from '#media/audio/meeting/meetingCapture.ts'
import { momentTimeLabel } from '#moments/records/labels.ts'
import { blockOffers } from '#notebook/editor/menus/offers.ts'
import { noteDateLabel, noteListGroup } from '#notebook/notes/dates.ts'
import type { NotebookNote } from '#notebook/notes/note.ts'
import {
  announcementDayLabel,
  announcementDays,
  type OaAnnouncement,
} from '#oa/announcements/announcement.ts'
import type { OaApproval } from '#oa/approvals/approval.ts'
import { approvalTimeText } from '#oa/approvals/approvalTexts.ts'
import { approvalDays } from '#oa/approvals/centre/ApprovalInbox.ts'
import { dayHeading } from '#oa/approvals/centre/dayHeading.ts'
import { attendanceDayOf, weekDaysOf } from '#oa/attendance/attendanceDay.ts'
import { dayTitle } from '#oa/attendance/clock/dayTexts.ts'
import type { OaAttendanceOverview } from '#oa/attendance/clock/overview.ts'
import { dueReminder } from '#oa/attendance/clock/reminders.ts'
import { monthsBefore } from '#oa/attendance/groups/punchHistory.ts'
import { chinaClockMinute } from '#oa/attendance/rules/receipt.ts'
import { currentMonthKey, formatShortDateTime } from '#oa/phoneTimes.ts'
import { localDateText } from '#shared/account/aiConsentTexts.ts'
import { formatBeijingMinute, parseBeijingMinute } from '#shared/beijingTime.ts'
import { formatCallTime } from '#shared/calls/callTimes.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { longTextFileName } from '#shared/im/longText.ts'
import { isRelaysToday, usageDays } from '#shared/models/usage.ts'
import { chinaDayStart, dateFieldValue, fieldTimeEpoch } from '#shared/office/fieldDates.ts'
import { changeTime, dayBefore } from '#shared/text/changeTimes.ts'
import { pickerDateList, upcomingDateList } from '#ui/wheels/dates.ts'
import { assistantTimeText } from '#workbench/assistant/assistantTimeText.ts'
import { taskDateLabel } from '#workbench/tasks/taskTexts.ts'

/**
 * The written offset fixes the moment whatever TZ is set: 2027-01-01T00:30 becomes
 * 2026-12-31T16:30Z.
 */
const inChina = (text: string) => Date.parse(`${text}+08:00`)
/**
 * Only an hour before early, yet in another day, month and year.
 */
const eve = inChina('2026-12-31T23:30')
/**
 * Both are on January 1 in China, but in UTC early still falls on December 31.
 */
const [early, late] = [inChina('2027-01-01T00:30'), inChina('2027-01-01T23:30')]
/**
 * Takes the translator's place, so labels keep their Chinese words.
 */
const asWritten = (text: string) => text

// TZ belongs to the whole process; left stubbed, it would decide the zone of the next test.
afterEach(() => vi.unstubAllEnvs())

describe('on a phone in China', () => {
  beforeEach(() => vi.stubEnv('TZ', 'Asia/Shanghai'))

  type When = (time: number, now: number) => unknown

  // The last two columns are the label of early as read at late, and the label of eve as read at
  // early.
  test.each<[string, When, today: unknown, yesterday: unknown]>([
    ['a message', (time, now) => formatChatTime(time, false, now), '00:30', '12/31 23:30'],
    [
      'an answer in a workbench',
      (time, now) => assistantTimeText(time, 'Asia/Shanghai', now).replace(',', ''),
      '00:30',
      'Dec 31 23:30',
    ],
    ['what a group has to do', formatDueTime, '00:30', '12/31 23:30'],
    ['a conversation', sessionTimeLabel, '00:30', '12/31'],
    ['a mail', formatMailTime, '00:30', '2026/12/31'],
    ['a note', (time, now) => noteDateLabel(time, false, now), '00:30', '昨天 23:30'],
    [
      'a group of notes',
      (updated, now) => noteListGroup({ updated, content: {} } as NotebookNote, now),
      'today',
      'yesterday',
    ],
    ['a moment', (time, now) => momentTimeLabel(time, now, asWritten), '23 小时前', '昨天 23:30'],
    ['a task that is done', (time, now) => taskDateLabel(time, now, asWritten), '今天', '昨天'],
    ['an announcement', (time, now) => announcementDayLabel(time, 'zh', now), '1月1日', '2026年12月31日'],
    [
      'approvals',
      (time, now) => Object.values(dayHeading(time, 'zh', now)).join(' '),
      '01.01 周五',
      '12.31 周四 2026',
    ],
  ])('%s of this day and of the evening before are told apart', (_, when, today, yesterday) => {
    // The first pair is 23 hours apart on one date and the second a single hour apart across
    // midnight, so a rule that counted hours instead of dates would fail here.
    expect([when(early, late), when(eve, early)]).toEqual([today, yesterday])
  })

  test.each<[string, When, string]>([
    ['a message', (time, now) => formatChatTime(time, false, now), '2026/1/5 12:00'],
    ['a conversation', sessionTimeLabel, '2026/01/05'],
    ['the day of an answer', (time, now) => dayBefore(time, now).year, 'numeric'],
    ['a mail', formatMailTime, '2026/1/5'],
    ['a note', (time, now) => noteDateLabel(time, false, now), '2026/1/5'],
    ['a moment', (time, now) => momentTimeLabel(time, now, asWritten), '2026年1月5日'],
    ['a task that is done', (time, now) => taskDateLabel(time, now, asWritten), '2026-01-05'],
    ['what an approver wrote', (time, now) => approvalTimeText(time, 'zh', now), '2026/1/5 12:00'],
  ])('%s of last January isn’t taken for one of this', (_, when, shown) => {
    // By month and day alone these are three days apart, though more than a year lies between
    // them. A label that left out the year would pass for one of this week.
    expect(when(inChina('2026-01-05T12:00'), inChina('2027-01-08T00:00'))).toBe(shown)
  })

  // Work that ends at 00:00 is already over at 00:30 and at 23:30, so both times can have a
  // reminder. The cast stands for the fields that aren't filled in.
  const overview = { today: { in: 1 }, config: { workEnd: '00:00' } } as unknown as OaAttendanceOverview

  test.each<[string, (time: number) => unknown, string]>([
    ['a long message in a file', (time) => longTextFileName(time), '20270101'],
    ['a recorded meeting', (time) => meetingRecordName(new Date(time)), '20270101'],
    ['a consent', localDateText, '2027-01-01'],
    ['a month of the office', currentMonthKey, '2027-01'],
    ['a moment of the office', formatShortDateTime, '1/1 '],
    ['approvals', (createdAt) => approvalDays([{ id: 'a', createdAt } as OaApproval])[0]!.key, '2027-01-01'],
    ['a reminder of a punch', (time) => dueReminder(overview, time)?.day, '2027-01-01'],
    [
      'the date in a note',
      (time) => blockOffers('date', asWritten, new Date(time)).map(({ hint }) => hint),
      '2027-01-01',
    ],
    ['the next days', (time) => upcomingDateList(asWritten, new Date(time))[0]!.key, '2027-01-01'],
    [
      'today among all days',
      (time) => pickerDateList(asWritten, '', new Date(time)).find(({ label }) => label === '今天')?.key,
      '2027-01-01',
    ],
  ])('%s has this day from its first hour to its last', (_, dayOf, day) => {
    // toContain looks for a part of a string or for an element of a list, which lets the hints of
    // a note's date offers share this check. The trailing space in '1/1 ' keeps a day such as 1/10
    // from matching.
    for (const time of [early, late]) expect(dayOf(time)).toContain(day)
  })

  test('what was spent before midnight isn’t told as today’s afterwards', () => {
    const times = ['00:30', '07:59', '08:00', '23:30'].map((time) => inChina(`2027-01-01T${time}`))
    // The UTC date turns at 08:00 in China. At 00:30 and 07:59 it is still December 31 there,
    // while the phone already shows January 1; from 08:00 on the two dates agree.
    expect(times.map(isRelaysToday)).toEqual([false, false, true, true])
  })

  test('announcements of one day stand under it', () => {
    const rows = [late, early, eve].map((createdAt) => ({ createdAt }) as OaAnnouncement)
    // The rows go in newest first: late and early share January 1, and eve stands alone under
    // December 31.
    expect(announcementDays(rows).map(({ rows }) => rows.length)).toEqual([2, 1])
  })
})

// A day on which the clocks change isn't 24 hours long. From 00:30 to 00:10 of the next day, 22
// hours and 40 minutes pass when summer time begins, and 24 hours and 40 minutes when it ends.
// Both have to read as yesterday, so neither a limit of 24 hours nor going back by 24 hours will
// do.
test.each([
  ['begins', '2027-03-28T00:30+01:00', '2027-03-29T00:10+02:00'],
  ['ends', '2027-10-31T00:30+02:00', '2027-11-01T00:10+01:00'],
])('the day on which summer time %s is yesterday after midnight', (_, changed, now) => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  expect(changeTime(Date.parse(changed), 'en', Date.parse(now))).toBe('Yesterday 00:30')
})

const none = { credits: 0, tokens: 0 }
/**
 * The history has no days in it, and its today is the Friday of a week that starts on Monday,
 * December 28. The bars still have to run through Sunday, January 3.
 */
const usage = {
  ...{ today: none, week: none, month: none },
  history: { from: '2026-12-01', today: '2027-01-01', weekStart: '2026-12-28', days: [] },
}

// In winter these zones are at UTC+8, UTC-8 and UTC+14. At early, the phone's own clock shows
// 00:30 on January 1, 08:30 on December 31 and 06:30 on January 1, so a function that read the
// local date would differ between them.
describe.each(['Asia/Shanghai', 'America/Los_Angeles', 'Pacific/Kiritimati'])('in %s', (zone) => {
  beforeEach(() => vi.stubEnv('TZ', zone))

  // Expected values are in China's time: 2026-12-31T16:30Z fills a form as 00:30 on January 1. A
  // punch at 00:30 still counts for the working day before. The week's row keeps only positions 0
  // and 6, its Monday and Sunday.
  test.each<[string, () => unknown, unknown]>([
    ['a time', () => [early, late].map(formatBeijingMinute), ['2027-01-01 00:30', '2027-01-01 23:30']],
    ['a typed time', () => parseBeijingMinute('2027-01-01 00:30'), early],
    ['a call of this year', () => formatCallTime(early, late, 'zh'), '1月1日（周五）00:30'],
    ['a call of the last', () => formatCallTime(eve, early, 'zh'), '2026年12月31日（周四）23:30'],
    [
      'the start of a day',
      () => [early, late].map(chinaDayStart),
      Array(2).fill(inChina('2027-01-01T00:00')),
    ],
    ['a field of a form', () => fieldTimeEpoch('2027-01-01T00:30'), early],
    ['a date of a form', () => dateFieldValue('2026-12-31T16:30Z'), '2027-01-01T00:30'],
    ['a punch', () => chinaClockMinute(early), '00:30'],
    ['a working day', () => [early, late].map(attendanceDayOf), ['2026-12-31', '2027-01-01']],
    ['the name of a day', () => dayTitle('2027-01-01', 'zh'), '1月1日星期五'],
    ['a week', () => weekDaysOf('2027-01-01').filter((_, at) => at % 6 === 0), ['2026-12-28', '2027-01-03']],
    ['the months before a day', () => monthsBefore('2027-01-01'), ['2026-12', '2027-01']],
    ['days that cost credits', () => usageDays('2026-12-31', '2027-01-01'), ['2027-01-01', '2026-12-31']],
    [
      'a week that costs credits',
      () => usageView(usage, { period: 'week' }).bars?.map(({ day }) => day.slice(5)),
      ['12-28', '12-29', '12-30', '12-31', '01-01', '01-02', '01-03'],
    ],
  ])('%s is the same as everywhere', (_, find, found) => expect(find()).toEqual(found))
})
