/*
 * Sets up pairs of requests on one object, so that a caller can ask for one thing, go on to
 * another and then look at what is left in sight. Each entry builds its object for the person it
 * is given, waits for what has to exist beforehand and returns closures over that object. The
 * setup thus runs anew whenever an entry is called. What is seen is read at the moment of the
 * call, so an answer that arrives late can still change it.
 */
import { SubAccounts } from '#account/members/SubAccounts.ts'
import { ImageDraftStore } from '#agent/chat/sending/enclosures/ImageDraftStore.ts'
import { HostedChat } from '#agent/hosted/HostedChat.ts'
import { HostedChatApi } from '#agent/hosted/HostedChatApi.ts'
import { textOfTopChat } from '#agent/hosted/records.ts'
import { entryPath } from '#hosts/folders/listing.ts'
import { RemoteFolder } from '#hosts/folders/RemoteFolder.ts'
import { AssistantMemory } from '#hosts/settings/AssistantMemory.ts'
import { CentreSection } from '#miniapps/centre/CentreSection.ts'
import { MiniAppClient } from '#miniapps/server/MiniAppClient.ts'
import { MiniAppRestProxy } from '#miniapps/server/MiniAppRestProxy.ts'
import { ApprovalInbox } from '#oa/approvals/centre/ApprovalInbox.ts'
import { FieldPunch } from '#oa/attendance/field/FieldPunch.ts'
import { DailyReports } from '#oa/attendance/statistics/DailyReports.ts'
import { LeaveQuotas } from '#oa/attendance/statistics/LeaveQuotas.ts'
import { organisationFor } from '#oa/Organisation.ts'
import { Payroll } from '#oa/payslips/Payroll.ts'
import { ReportDesk } from '#oa/reports/ReportDesk.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { assistanceRequests } from '#remote/assist/assistanceRequests.ts'
import { beginAssistance } from '#remote/assist/beginAssistance.ts'
import { FollowedAssistance } from '#remote/assist/FollowedAssistance.ts'
import { dialClientFor } from '#voice/dial/DialClient.ts'
import { ShownVersion } from '#workbench/results/detail/ShownVersion.ts'
import { writeResult } from '#workbench/results/writeResult.ts'
import { spacesOf } from '#workbench/spaces/Spaces.ts'
import { tasksOf } from '#workbench/tasks/Tasks.ts'
import { workbenchFor } from '#workbench/Workbench.ts'
import { ownDrive } from './testDriveWrites.ts'
import type { Somebody } from './testLine.ts'
import { officeSights } from './testOfficeSights.ts'

/**
 * The three belong together: they close over the same object, and seen reads what first and second
 * have done to it.
 */
export interface Sight {
  /** Asks for one thing. */
  first: () => unknown
  /** Goes on to another. */
  second: () => unknown
  /** What is in sight. */
  seen: () => unknown
}

/** Whoever types has stopped already. */
export const noPause = {
  ...systemClock,
  // Runs the work before it returns, so the function handed back has nothing left to cancel. It
  // has to stand after the spread, or the real clock's own after would win.
  after(_: number, run: () => void) {
    run()
    return () => {}
  },
}

const juniper = ({ ctl }: Somebody) => organisationFor(ctl, 'org-juniper')

/** What is looked at one after the other, as Demo of the cast sees it. */
export const sights: Record<string, (who: Somebody) => Promise<Sight> | Sight> = {
  ...officeSights,
  // The top listing is loaded first because both folders are picked from it; it needs at least two
  // of them.
  async 'a folder of the drive'({ ctl }) {
    const listing = ownDrive(ctl)
    await listing.loadDriveListing()
    const [one, other] = listing.snapshot().folders
    return {
      first: () => listing.openFolder(one!),
      second() {
        // Both folders come from the top listing, so the path is cut back before the other one is
        // opened.
        listing.cutPath(0)
        listing.openFolder(other!)
      },
      // Folders and files are kept in separate snapshots, and a late answer could show in either.
      seen: () => [listing.snapshot(), listing.files.snapshot()],
    }
  },
  'a box of approvals'(who) {
    const inbox = new ApprovalInbox(juniper(who))
    return {
      first: () => inbox.show({ box: 'mine' }),
      second: () => inbox.show({ box: 'all' }),
      seen: () => inbox.list.snapshot().rows,
    }
  },
  'a kind of reports'(who) {
    const desk = new ReportDesk(juniper(who))
    return {
      first: () => desk.show({ kind: 'daily' }),
      second: () => desk.show({ kind: 'weekly' }),
      seen: () => desk.list.snapshot().rows,
    }
  },
  async 'a month of payslips'(who) {
    // Ordered before the payroll is built, so that the months asked for below are those of
    // somebody with this role.
    who.order('employ', { org: 'org-juniper', payroll: true })
    const payroll = new Payroll(juniper(who), () => {})
    // The choice without a month has to settle first, since the two months are read from the
    // snapshot it leaves behind.
    await payroll.choose('')
    const [one, other] = payroll.snapshot().months
    return { first: () => payroll.choose(one!), second: () => payroll.choose(other!), seen: payroll.snapshot }
  },
  'the leave of those who left'(who) {
    const quotas = new LeaveQuotas(juniper(who), true)
    return {
      first: () => quotas.choose('former'),
      second: () => quotas.choose('current'),
      seen: quotas.snapshot,
    }
  },
  'a day of attendance'(who) {
    // Only the day changes between the two requests; month and member stay as they are given here.
    const filter = { month: '2026-05', day: '', member: 'all' }
    const reports = new DailyReports(juniper(who), filter)
    return {
      first: () => reports.show({ day: '2026-05-04' }),
      second: () => reports.show({ day: '2026-05-05' }),
      seen: reports.snapshot,
    }
  },
  'a search for members'({ ctl, order }) {
    // Twelve members are added beforehand, so that searches for member1 and member2 have something
    // to tell apart.
    order('members', { limit: 50, add: 12 })
    const members = new SubAccounts(ctl, () => {})
    return {
      first: () => members.load('member1'),
      second: () => members.load('member2'),
      seen: members.snapshot,
    }
  },
  async 'a folder of a computer'({ ctl }) {
    const computer = computerOf(ctl, ctl.hosts[0]!.device)
    const folder = new RemoteFolder((method, params) => computer.command(method, params))
    await folder.open('')
    const listing = folder.snapshot().listing!
    // Files give an empty list, which flatMap drops: a folder a, a file b and a folder c leave the
    // paths of a and c as one and other.
    const [one, other] = listing.entries.flatMap(({ dir, name }) => (dir ? entryPath(listing, name) : []))
    return {
      first: () => folder.open(one!),
      second: () => folder.open(other!),
      seen: () => folder.snapshot().listing,
    }
  },
  'a search of what an assistant remembers'({ ctl }) {
    const computer = computerOf(ctl, ctl.hosts[0]!.device, 'workspace')
    // With noPause a search that is put off through the clock's after starts at once, so first and
    // second need no wait for the typing to end.
    const memory = new AssistantMemory((method, params) => computer.command(method, params), noPause)
    return { first: () => memory.search('a'), second: () => memory.search('茶'), seen: memory.snapshot }
  },
  async 'the tasks of a space'({ ctl, order }) {
    // The order of Somebody answers at once, unlike the one of Here, which gives a promise. That
    // is why conv can be read directly.
    const bench = workbenchFor(ctl, order('busyWorkbench').conv!)
    const [tasks, spaces] = [tasksOf(bench), spacesOf(bench)]
    await spaces.refresh()
    // An empty listener is enough to make the tasks count as watched while the spaces change.
    tasks.subscribe(() => {})
    // At least two spaces are needed. The one listed second is chosen first, so that going on to
    // the other is a real change whichever was shown last.
    const ids = spaces.snapshot().spaces.map(({ id }) => id)
    return {
      first: () => spaces.choose(ids[1]!),
      second: () => spaces.choose(ids[0]!),
      seen: () => tasks.open.snapshot().rows.map(({ id }) => id),
    }
  },
  async 'an older version of a result'({ ctl, order }) {
    const bench = workbenchFor(ctl, order('busyWorkbench').conv!)
    const made = (await writeResult(bench, { op: 'create', text: '一', title: '计划' }))!
    // Each edit names the revision it starts from: 1 leads to 2 and 2 leads to 3, which is the
    // revision given to ShownVersion below. Version 1 therefore reads 一 and version 2 reads 1. The
    // edits are awaited in turn because the second builds on the first.
    for (const revision of [1, 2])
      await writeResult(bench, { op: 'edit', id: made.id, revision, text: `${revision}`, title: '计划' })
    const shown = new ShownVersion(bench.api.results, { ...made, revision: 3 })
    return {
      first: () => shown.viewResultVersion(1),
      second: () => shown.viewResultVersion(2),
      seen: shown.snapshot,
    }
  },
  'a photo for a punch on a trip'(who) {
    const organisation = juniper(who)
    // Asks the organisation for something before it hands over the picture, so a photo takes as
    // long as a request and somebody can leave in between.
    const capture = async () => {
      await organisation.ask('GET', organisation.path)
      return { mediaType: 'image/jpeg' as const, dataBase64: btoa('jpg') }
    }
    const punch = new FieldPunch(organisation, { capture })
    // Kept in a variable because second ends this showing and begins another, whose own way out
    // replaces it.
    let leave = punch.whileShown()
    return {
      first: punch.takePhoto,
      second() {
        // Leaving comes before showing anew. A photo begun in the first showing then arrives in
        // the second, where seen counts it if it is kept.
        leave()
        leave = punch.whileShown()
      },
      seen: () => punch.snapshot().photos.length,
    }
  },
  async 'a friend’s computer'({ ctl, control }) {
    // The request must exist before it can be accepted, so this is awaited and the acceptance
    // follows.
    const { conv, id } = await beginAssistance(
      ctl,
      { to: 'lin', direction: 'request' },
      async () => undefined,
    )
    control({ action: 'assistance', account: ctl.username, what: 'accept' })
    // Opening a computer is only a callback here, so a count stands in for something to look at.
    let opened = 0
    const followed = new FollowedAssistance(id, {
      me: ctl.username,
      requests: assistanceRequests(ctl),
      onNews: () => () => {},
      openComputer: () => opened++,
    })
    // Does nothing until first has subscribed, so that second may be called at any time.
    let leave = () => {}
    return {
      first() {
        leave = followed.subscribe(() => {})
        return followed.act('connect', conv)
      },
      second() {
        leave()
        // Counts from nought again after leaving: a computer that opens only now makes seen give 1
        // instead of 0.
        opened = 0
      },
      seen: () => opened,
    }
  },
  async 'how a telephone call goes'({ ctl, order }) {
    order('callees', { awake: false })
    const client = dialClientFor(ctl)
    const { dials } = client
    // Empty until first has placed the call; second and seen depend on the id it sets.
    let id = ''
    return {
      first() {
        id = order('placeCall').id!
        order('pickUp')
        // Subscribed before anything is said, so that the call is already followed when the answer
        // to say comes.
        dials.subscribe(id, () => {})
        return client.say(id, '门口好停车')
      },
      async second() {
        order('calleeHangsUp')
        // Reads the call after the callee has hung up and stores it only if it was found. An older
        // answer to say that comes later must not replace this state.
        const found = await client.read(id)
        if (found.state === 'found') dials.put(found.value)
      },
      seen: () => dials.snapshot(id).value?.status,
    }
  },
  async 'a chat with the model on the relay'({ ctl }) {
    const signIn = signedInTo(ctl)
    const api = new HostedChatApi(signIn)
    // Makes a chat and sends its first text, so that each chat can be recognised by its first
    // message.
    const begin = async (text: string) => {
      const id = (await api.create())!
      await api.send(id, { text, images: [], model: ctl.hostedModels[0]!.id })
      return id
    }
    // The awaits stand inside the list, so the second chat is begun only after the first text was
    // sent.
    const [one, other] = [await begin('一'), await begin('二')]
    const chat = new HostedChat(signIn, {
      clock: systemClock,
      storage: keyValue,
      images: new ImageDraftStore(keyValue),
      // Agrees at once, so opening a chat never waits for somebody to answer.
      consents: async () => true,
      readAloud: () => {},
      onReturn: () => () => {},
    })
    return {
      first: () => chat.openTopChatSession(one),
      second: () => chat.openTopChatSession(other),
      /** The reply may still be on its way. */
      seen: () => chat.snapshot().messages.slice(0, 1).map(textOfTopChat),
    }
  },
  'a search for small apps'({ ctl }) {
    const client = new MiniAppClient(new MiniAppRestProxy(signedInTo(ctl)).request)
    // The pause after typing is left out here too, so both searches are asked for without a delay.
    const apps = new CentreSection('store', { client, scope: ctl.username, clock: noPause, store: keyValue })
    return {
      first: () => apps.ask('四子', true),
      second: () => apps.ask('a', true),
      seen: () => apps.snapshot().apps,
    }
  },
}
