/*
 * Answers mail commands for Microsoft accounts from an index kept on the phone, and asks the
 * service for what the index lacks. `execute` loads the account's index, runs the handler of the
 * method and keeps the run on record, so that `cancel` and `release` can abort it. Lists, folders
 * and the outbox come from the index alone; a sync fills it page by page. The index object is
 * shared by all runs of an account and changed in place, so a handler must expect changes across
 * every wait.
 */
import type { Clock } from '#platform/clock.ts'
import type { MailCommands } from '../MailBackend.ts'
import type { MailRequest, MailRoute, RemoteMethod } from '../MailRoute.ts'
import type { MailMessageRef, MailSyncProgress } from '../mailRecords.ts'
import { GraphClient, graphCancelled, MobileGraphError } from './GraphClient.ts'
import type { GraphIndexes } from './GraphIndexes.ts'
import type { GraphMailIndex } from './graphIndex.ts'
import { graphWellKnownFolders, isServed } from './graphValues.ts'
import { listGraphMail } from './listGraphMail.ts'
import { markGraphMailRead, readGraphAttachmentFile, readGraphMail } from './readGraphMail.ts'
import { sendGraphMail } from './sendGraphMail.ts'
import { syncFolder } from './syncFolder.ts'

interface Run {
  accountId: string
  requestId: string
  index: GraphMailIndex
  client: GraphClient
}

/**
 * Forces a handler for each remote method. With `never` as the common type, every handler can name
 * its own parameters; `execute` has to cast for that reason.
 */
type Handlers = {
  [Method in RemoteMethod]: (run: Run, params: never) => Promise<MailCommands[Method][1]>
}

const refuse = (message: string) => new MobileGraphError('INVALID_INPUT', message)

const renumbered = () => new MobileGraphError('MAIL_UIDVALIDITY_CHANGED', 'Refresh the mail folder')

/** Mail of accounts that are read at Microsoft's service, with the same answers as any other. */
export class GraphMailBackend implements MailRoute {
  readonly #running = new Map<
    string,
    { accountId: string; ending: AbortController; done: Promise<unknown> }
  >()
  /**
   * By account id, one sync at a time. `done` settles when the sync has ended, whether well or
   * not.
   */
  readonly #syncs = new Map<string, { signal: AbortSignal; done: Promise<unknown> }>()

  constructor(
    private readonly parts: {
      fetch: typeof fetch
      clock: Clock
      indexes: GraphIndexes
      /** A new access token in place of one that was refused. */
      renew(accountId: string, refused: string): Promise<string>
      progress(event: MailSyncProgress & { requestId: string }): void
    },
  ) {}

  async execute<Method extends RemoteMethod>({
    requestId,
    method,
    found,
    params,
  }: MailRequest<Method>): Promise<MailCommands[Method][1]> {
    const accountId = found.account.id
    // The id becomes a file name, `<id>.json`, in the index folder, so it may hold no dot or
    // slash.
    if (!/^[\w-]{1,128}$/.test(accountId)) throw refuse('Invalid mail account id')
    const token = found.secret && 'credential' in found.secret ? found.secret.credential : ''
    const ending = new AbortController()
    const client = new GraphClient(
      this.parts.fetch,
      token,
      (refused) => this.parts.renew(accountId, refused),
      ending.signal,
    )
    const handle = this.#handlers[method] as (run: Run, params: object) => Promise<MailCommands[Method][1]>
    // Loading the index is part of the run. Nothing is awaited before the run is put on record, so
    // it can be cancelled even while the file is read.
    const done = this.parts.indexes
      .of(accountId)
      .then((index) => handle({ accountId, requestId, index, client }, params))
    this.#running.set(requestId, { accountId, ending, done })
    try {
      return await done
    } finally {
      this.#running.delete(requestId)
    }
  }

  cancel(requestId: string) {
    // The reason given here is what the client throws, so the caller gets `MAIL_DIRECT_CANCELLED`.
    // An id that has already ended is ignored.
    this.#running.get(requestId)?.ending.abort(graphCancelled())
  }

  async release(accountId: string | undefined, clear: boolean) {
    const ended = [...this.#running.values()].filter(
      (run) => accountId === undefined || run.accountId === accountId,
    )
    for (const { ending } of ended) ending.abort(graphCancelled())
    // The index goes last: a run that is still ending could otherwise change it or save it again
    // after its file was deleted. Aborted runs reject, hence `allSettled`.
    await Promise.allSettled(ended.map(({ done }) => done))
    await this.parts.indexes.release(accountId, clear)
  }

  /**
   * A folder that was never synced is listed with zeros, which the stored folder overrides. For
   * attachments, `index` in the parameters is the attachment's place in its mail and is renamed
   * `at`, since the run's `index` is the mail index.
   */
  readonly #handlers: Handlers = {
    'mail.mailboxes': async ({ index }) => ({
      mailboxes: Object.keys(graphWellKnownFolders).map((path) => ({
        path,
        count: 0,
        unread: 0,
        uidValidity: 0,
        ...index.folders[path]?.folder,
      })),
    }),
    'mail.messages': async ({ index }, { mailbox, ...page }: MailCommands['mail.messages'][0]) =>
      listGraphMail(index.folders[mailbox || 'INBOX'], page),
    'mail.outbox': async ({ index }) => ({ outbox: index.outbox.map((entry) => ({ ...entry })) }),
    'mail.sync': (run, params: MailCommands['mail.sync'][0]) => this.#sync(run, params.mailboxes),
    'mail.message': (run, place: MailMessageRef) => this.#read(run, place),
    'mail.attachment': async (
      { index, client },
      { index: at, ...place }: MailCommands['mail.attachment'][0],
    ) => readGraphAttachmentFile(client, rowAt(index, place), at),
    'mail.send': ({ accountId, index, client }, params: Parameters<typeof sendGraphMail>[1]) =>
      sendGraphMail(index, params, client, () => this.parts.indexes.save(accountId)),
    'mail.sentRetry': async () => {
      throw refuse('Microsoft Graph saves Sent copies; sending is never retried by this action')
    },
  }

  async #sync(run: Run, given: readonly string[] = []) {
    const { accountId, client } = run
    const mailboxes = [...new Set(given.length ? given : ['INBOX'])].filter(isServed)
    // Compares distinct names: `INBOX`, `INBOX` and an unknown one make two, of which one is
    // served, so the sync is refused. An empty list has become `INBOX` and passes.
    if (mailboxes.length < new Set(given).size) throw refuse('Unsupported Microsoft mail folder')
    // Looks again after each wait, for another sync may have taken the place meanwhile. From the
    // last look to the entry in `#syncs` nothing is awaited, so two syncs can't both get through.
    for (let other = this.#syncs.get(accountId); other; other = this.#syncs.get(accountId)) {
      if (!other.signal.aborted)
        throw new MobileGraphError('MAIL_DIRECT_BUSY', 'A mail sync is already running')
      // One that was given up is still coming to its end.
      await other.done
      client.signal.throwIfAborted()
    }
    const work = this.#syncAll(run, mailboxes)
    // Never rejects, so that the next sync can wait for this one without getting its error.
    const done = work.then(
      () => {},
      () => {},
    )
    this.#syncs.set(accountId, { signal: client.signal, done })
    try {
      return await work
    } finally {
      this.#syncs.delete(accountId)
    }
  }

  async #syncAll(
    { accountId, requestId, index, client }: Run,
    mailboxes: readonly (keyof typeof graphWellKnownFolders)[],
  ) {
    const { clock, indexes, progress } = this.parts
    for (const mailbox of mailboxes) {
      await syncFolder(index, mailbox, {
        client,
        now: clock.now,
        onPage(page) {
          indexes.saveSoon(accountId)
          progress({ requestId, accountId, ...page })
        },
      })
      // Replaces the save planned by `onPage` and waits for the file. The planned one is for a
      // long folder, whose pages would otherwise be lost if the app ended midway.
      await indexes.save(accountId)
    }
    // Counts the rows held in all folders of the index, also those that weren't synced now.
    const fetched = Object.entries(index.folders).map(([mailbox, { rows }]) => ({
      mailbox,
      fetched: rows.length,
    }))
    return { ok: true, status: 'ok', accountId, mailboxes: fetched }
  }

  async #read({ accountId, index, client }: Run, place: MailMessageRef) {
    const row = rowAt(index, place)
    const message = await readGraphMail(client, row)
    if (message.unread) {
      try {
        await markGraphMailRead(client, row)
      } catch {
        // Giving up is still an error. After any other failure the mail is shown as unread and the
        // index stays as it is, in step with the server.
        client.signal.throwIfAborted()
        // It can be read all the same, where the app may change nothing.
        return { message }
      }
    }
    const { folder, rows } = index.folders[place.mailbox]!
    // A sync may have made the row anew.
    const present = rows.find(({ uid }) => uid === row.uid)
    // The count goes down only if the row still was unread: with 3 unread, opening one mail twice
    // leaves 2, not 1.
    if (present?.unread) {
      present.unread = false
      folder.unread = Math.max(0, folder.unread - 1)
      this.parts.indexes.saveSoon(accountId)
    }
    return { message: { ...message, unread: false } }
  }
}

function rowAt({ folders }: GraphMailIndex, { mailbox, uidValidity, uid }: MailMessageRef) {
  const known = folders[mailbox]
  // A folder that isn't in the index fails here too, with the same request to refresh. A uid means
  // nothing without the `uidValidity` it was given under.
  if (known?.folder.uidValidity !== uidValidity) throw renumbered()
  const row = known.rows.find((one) => one.uid === uid)
  if (!row) throw new MobileGraphError('MESSAGE_NOT_FOUND', 'Message was not found')
  return row
}
