/*
 * Sends account changes to the relay and brings the local records up to them. Writing and removing
 * differ just in the state they send; both pass through #putWithRetry, which puts the mutation,
 * takes the revision from the answer and refreshes the records until they have reached it.
 */
import type { Clock } from '#platform/clock.ts'
import type { MailAccountAck, MailAccountConfig, MailAccountMutation } from '../records/accountRecords.ts'
import type { CredentialEnvelope } from '../records/credentialEnvelope.ts'
import type { MailAccountRecords } from './MailAccountRecords.ts'
import { repeatedOnce } from './relayRequest.ts'

type Put = (id: string, mutation: MailAccountMutation) => Promise<MailAccountAck>

/** Changes accounts, each change on the version that it was made for. */
export class AccountWrites {
  constructor(
    private readonly put: Put,
    private readonly records: MailAccountRecords,
    private readonly clock: Clock,
  ) {}

  /** Writes an account and waits until the list tells of it. */
  async write(
    id: string,
    baseVersion: number,
    config: MailAccountConfig,
    credentialEnvelope: CredentialEnvelope,
  ) {
    const state = { config, credentialEnvelope, deleted: false } as const
    await this.#putWithRetry(id, { baseVersion, mutationId: crypto.randomUUID(), ...state })
  }

  async remove(id: string, baseVersion: number) {
    const state = { config: null, credentialEnvelope: null, deleted: true } as const
    await this.#putWithRetry(id, { baseVersion, mutationId: crypto.randomUUID(), ...state })
  }

  async #putWithRetry(id: string, mutation: MailAccountMutation) {
    // The mutation is built before this callback, so however often it runs, it sends the same
    // mutationId and baseVersion.
    const { revision } = await repeatedOnce(this.clock, () => this.put(id, mutation))
    // refreshUntil gives up after eight refreshes, so this can fail although the relay has taken
    // the change.
    await this.records.refreshUntil(revision)
  }
}
