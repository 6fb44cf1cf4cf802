/*
 * Serves an organisation's announcements: paging through them, publishing, editing, deleting and
 * marking as read. Listing and publishing go by the organisation in the address; the other
 * endpoints know only the announcement's id, so openedBy finds the organisation that holds it and
 * passes that to inOffice. All of them work on the array that papersOf keeps for the world, and
 * new entries come in through publish. Edits and deletions are for admins, and each change except
 * a read mark ends with tellOffice.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../../core/endpoint.ts'
import { digits, object, type Reader, ShapeError, trimmed } from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import { type Organisation, tellOffice } from '../state.ts'
import { adminOffice, inOffice, officeOf, refuse } from '../visit.ts'
import { type Announcement, findPaper, nextPaperId, papersOf } from './Papers.ts'

/** What somebody typed, without blanks around it and at most so long. */
export const within =
  (most: number, read: Reader<string> = trimmed): Reader<string> =>
  (value, name) => {
    // The limit applies to what the reader returns, not to the raw value.
    const given = read(value, name)
    // Spreading counts code points instead of UTF-16 units, so an emoji like 😀 counts as one where
    // length would say two. A text of exactly the limit passes.
    if ([...given].length <= most) return given
    throw new ShapeError(`${name} must have at most ${most} characters`)
  }

const written = object({ title: within(64), body: within(8000) })
const listedUnread = 20

function rowFor(organisation: Organisation, username: string, announcement: Announcement) {
  // The set of readers stays out of the row; viewers get only what is derived from it below.
  const { readers, ...paper } = announcement
  // Needs a viewer whom member() finds; for anybody else the destructuring throws.
  const { role } = organisation.member(username)!
  // Counts from the present people rather than from the size of readers, so a reader who has left
  // doesn't push readCount above total. With five people, two of whom have read it, and one former
  // reader, three are missing and readCount is 2.
  const missing = organisation.people.filter((member) => !readers.has(member.username))
  return {
    ...paper,
    author: organisation.person(paper.author),
    readByMe: readers.has(username),
    readCount: organisation.people.length - missing.length,
    total: organisation.people.length,
    canManage: role !== 'member',
    ...(role !== 'member' && {
      unread: missing.slice(0, listedUnread).map((member) => organisation.person(member.username)),
      unreadTotal: missing.length,
    }),
  }
}

function openedBy<Body>(visit: SignedInVisit<Body, unknown>) {
  const found = findPaper(visit.world, 'announcements', visit.path.id!)
  if (!found) throw new Decline(404, visit.say('公告不存在', 'No such announcement'))
  return { ...inOffice(visit, found.organisation), announcement: found.paper }
}

export const announcementEndpoints: Endpoints = {
  'GET /app/oa/orgs/:org/announcements': signedIn(
    { query: object({ limit: digits, offset: digits }) },
    (visit) => {
      const { organisation } = officeOf(visit)
      const { limit, offset } = visit.query
      const { announcements } = papersOf(visit.world, organisation)
      return {
        announcements: announcements
          .slice(offset, offset + limit)
          .map((one) => rowFor(organisation, visit.account.name, one)),
        more: announcements.length > offset + limit,
      }
    },
  ),

  'POST /app/oa/orgs/:org/announcements': signedIn({ body: written }, (visit) => {
    const { me, organisation } = adminOffice(visit)
    publish(visit.world, organisation, { ...visit.body, author: me.username })
    tellOffice(visit.world, organisation, 'notice')
  }),

  'PATCH /app/oa/announcements/:id': signedIn({ body: written }, (visit) => {
    const { announcement, isAdmin, organisation } = openedBy(visit)
    if (!isAdmin) refuse(visit)
    // Changes the stored object in place, so its readers, creation time and position stay; an edit
    // doesn't make it unread again.
    Object.assign(announcement, visit.body, { updatedAt: visit.world.clock.now() })
    tellOffice(visit.world, organisation, 'notice')
  }),

  'DELETE /app/oa/announcements/:id': signedIn({}, (visit) => {
    const { announcement, isAdmin, organisation } = openedBy(visit)
    if (!isAdmin) refuse(visit)
    const papers = papersOf(visit.world, organisation)
    papers.announcements = papers.announcements.filter((other) => other !== announcement)
    tellOffice(visit.world, organisation, 'notice')
  }),

  'POST /app/oa/announcements/:id/read': signedIn({}, (visit) => {
    openedBy(visit).announcement.readers.add(visit.account.name)
  }),
}

type NewAnnouncement = Pick<Announcement, 'author' | 'body' | 'title'> & { createdAt?: number }

export function publish(world: World, organisation: Organisation, announcement: NewAnnouncement) {
  const createdAt = announcement.createdAt ?? world.clock.now()
  // The id and the times follow the spread so that they win over it. The author starts out as a
  // reader and is not listed as missing.
  const added = {
    ...announcement,
    id: nextPaperId('notice'),
    createdAt,
    updatedAt: createdAt,
    readers: new Set([announcement.author]),
  }
  // Adding in front is what keeps the list newest first, so callers that pass their own createdAt
  // must go from oldest to newest.
  papersOf(world, organisation).announcements.unshift(added)
  return added
}
