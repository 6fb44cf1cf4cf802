/*
 * Works out who would answer a call about a conversation and builds the dial for it. Each change
 * of the controller or the transcript triggers a look, which names the candidate from the binding
 * and the record and, where abilities matter, puts a question to the computer. A question is
 * identified by the circumstances it was asked in; its answer is stored only if those still hold,
 * and then a second look updates the view. Dialling looks once more and refuses if the callee or
 * the cloud scope is no longer valid.
 */
import { callHistoryFromChat } from '#calls/engine/callHistory.ts'
import type { VoiceCallDial } from '#calls/ui/VoiceCallDial.ts'
import { tr } from '#i18n/locale.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { lastFolderName } from '#shared/files/paths.ts'
import { canUseAssistantCalls, canUseCodeCalls } from '#shared/hosts/callAccess.ts'
import {
  defaultAssistantName,
  defaultCodeAssistantName,
  sessionColleagueKind,
} from '#shared/hosts/sessionColleague.ts'
import { isPlainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { supportsAssistantCalls, supportsCloudCalls, supportsCodeCalls } from '#shared/hosts/versions.ts'
import { Store } from '#shared/Store.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

const answerMs = 5000

type Callee = 'colleague' | 'code' | 'assistant'

/** What a computer takes part in. */
interface Abilities {
  code: boolean
  assistant: boolean
  /**
   * For a colleague in the cloud this flag alone decides.
   */
  cloud: boolean
  /** The way to an assistant in the cloud. */
  scope?: MultiNodeController
}

export interface CallsView {
  /** Who would answer; nobody, as long as that isn't sure. */
  callee: Callee | undefined
  /** The computer is being asked. */
  isAsking: boolean
}

type Chat = Pick<ConversationCoordinator, 'binding' | 'colleague' | 'cwd' | 'transcript'>

/** Whom one can call about a conversation. It is found out while somebody wants to know. */
export class ConversationCalls extends Store<CallsView> {
  /**
   * The circumstances of the latest look that needed abilities, as JSON. An answer to a question
   * that differs from it is dropped.
   */
  #question: string | undefined
  /**
   * Undefined until the first question is settled, then kept until a newer answer replaces it.
   */
  #abilities: Abilities | undefined

  constructor(
    private readonly ctl: MultiNodeController,
    private readonly chat: Chat,
    private readonly isColleagueSession: (sessionId: string) => boolean,
  ) {
    super({ callee: undefined, isAsking: false })
  }

  protected override whileHeard() {
    const stops = [this.ctl.changes.subscribe(this.#look), this.chat.transcript.subscribe(this.#look)]
    this.#look()
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** What starts the call; nothing when nobody would answer any more. */
  async dial(voiceId: string, isVideo: boolean): Promise<VoiceCallDial | undefined> {
    // Brings the snapshot up to date with the binding and the transcript before deciding on it.
    this.#look()
    const { binding, colleague, cwd, transcript } = this.chat
    const { callee } = this.snapshot()
    if (!callee || colleague.snapshot().moved) return undefined
    const scope = this.#abilities?.scope
    // The scope was obtained when the question was asked and may have lost its cloud since.
    if (scope && !scope.boundCloudCurrent) return undefined
    const { colleague: person, messages = [] } = transcript.currentWindowRecord ?? {}
    const dial = {
      host: binding.host,
      sessionId: binding.id,
      cwd,
      voiceId,
      ...(isVideo && { video: true }),
      ...(scope && { callHost: scope, cloudCalls: true }),
      history: await callHistoryFromChat(messages),
    }
    switch (callee) {
      // The || matters for a name of blanks: ' ' trims to '', which ?? would have kept.
      case 'colleague':
        return {
          ...dial,
          name: person?.name?.trim() || tr('同事'),
          title: person?.title?.trim(),
          persona: person?.persona?.trim(),
        }
      case 'assistant':
        return { ...dial, role: callee, world: 'workspace', name: defaultAssistantName }
      case 'code':
        return { ...dial, role: callee, name: defaultCodeAssistantName, title: lastFolderName(cwd) }
    }
  }

  /**
   * An arrow function in a field, so that it can be handed over as a listener and keep its this.
   */
  #look = () => {
    const { ctl } = this
    const { binding } = this.chat
    const { host, isCloudHost, cloudIdentity, reach } = binding
    const callee = this.#wanted()
    const isBound = !isCloudHost || (cloudIdentity !== undefined && ctl.boundCloudCurrent)
    // An assistant in the cloud can't be judged before its identity is known and the controller is
    // bound to it.
    if (!callee || !isBound) return this.change({ callee: undefined, isAsking: false })
    // A colleague on an ordinary computer needs none of its abilities, so nothing is asked.
    if (callee === 'colleague' && !isCloudHost) return this.change({ callee, isAsking: false })

    const row = ctl.hosts.find(({ device }) => device === host)
    // Holds everything that could change the answer. Since the reach is part of it, losing the
    // link and getting it back each give a different string, and the return asks anew.
    const question = JSON.stringify([callee, reach, row?.version, cloudIdentity, this.#module()])
    if (question !== this.#question) {
      // Set before #ask starts, because #ask compares against it once the answer is in.
      this.#question = question
      // Until there is another answer the last one holds: nobody loses what they are choosing to a short outage.
      if (reach === 'there') void this.#ask(question, callee)
    }
    // Asking is shown only before the first answer. Later questions run unseen while the previous
    // abilities go on deciding.
    this.change({
      callee: this.#mayCall(callee) ? callee : undefined,
      isAsking: reach === 'there' && !this.#abilities,
    })
  }

  /** Who has the conversation, whether that one takes calls or not. */
  #wanted(): Callee | undefined {
    const { binding, transcript } = this.chat
    // In this world the session id decides alone, without waiting for a record.
    if (binding.world === 'workspace') return isPlainWorkspaceSessionId(binding.id) ? 'assistant' : undefined
    const record = transcript.snapshot().record
    if (!record) return undefined
    if (record.colleague) return 'colleague'
    // A record can look like the coding assistant's although the roster knows the session as a
    // colleague's. Nobody is offered then, rather than the wrong one.
    return sessionColleagueKind(record) === 'code' && !this.isColleagueSession(binding.id)
      ? 'code'
      : undefined
  }

  #mayCall(callee: Callee): boolean {
    const { id: sessionId, isCloudHost: cloudHost, world } = this.chat.binding
    if (!this.#abilities) return false
    const { code, assistant, cloud } = this.#abilities
    const host = { sessionId, cloudHost, hostCloudCalls: cloud }
    if (callee === 'code') return canUseCodeCalls({ ...host, hostCodeCalls: code })
    if (callee === 'assistant') return canUseAssistantCalls({ ...host, world, hostAssistantCalls: assistant })
    // Only a colleague in the cloud gets this far, as #look settles the others without abilities.
    return cloud
  }

  async #ask(question: string, callee: Callee) {
    const abilities = await this.#read(callee).catch((error: unknown) => {
      // Cut to 120 characters and quoted as JSON, which keeps a message with line breaks on one
      // line of the log.
      const cause = JSON.stringify(String(error instanceof Error ? error.message : error).slice(0, 120))
      const kind = callee === 'assistant' ? callee : 'code'
      console.info(
        `[${kind}-call] system.info unread host=${this.chat.binding.host.slice(0, 8)} cause=${cause}`,
      )
      // A failure counts as an answer: the earlier abilities stay, or everything is refused if
      // there were none. This ends the asking state, and the next attempt waits for the question
      // to change.
      return this.#abilities ?? { code: false, assistant: false, cloud: false }
    })
    if (question !== this.#question) return
    this.#abilities = abilities
    // The question is unchanged here, so this look only updates the view and doesn't ask again.
    this.#look()
  }

  async #read(callee: Callee): Promise<Abilities> {
    const { cloudIdentity, host, isCloudHost, world } = this.chat.binding
    const scope = isCloudHost && cloudIdentity ? await this.ctl.callScope(cloudIdentity, world) : undefined
    const { cloudCalls, cloudCodeCalls, cloudAssistantCalls } = this.#module() ?? {}
    // The list must vouch for the very kind of callee. For an assistant with cloudAssistantCalls 1
    // this is true; with the flag absent, undefined === 1 is false and the computer is asked. A
    // colleague has no flag of its own and rests on cloudCalls.
    const isKnown = { colleague: 1, code: cloudCodeCalls, assistant: cloudAssistantCalls }[callee] === 1
    // The scope is checked after the wait for it, during which the binding may have moved on.
    if (scope?.boundCloudCurrent && cloudCalls === 1 && isKnown) {
      return { code: cloudCodeCalls === 1, assistant: cloudAssistantCalls === 1, cloud: true, scope }
    }
    const info = await computerOf(scope ?? this.ctl, host, world).command('system.info', {}, answerMs)
    return {
      code: supportsCodeCalls(info),
      assistant: supportsAssistantCalls(info),
      cloud: supportsCloudCalls(info),
      ...(scope && { scope }),
    }
  }

  /** What the account's list of cloud assistants says of this one. */
  #module() {
    const { cloudIdentity: identity, host } = this.chat.binding
    const listed = this.ctl.moduleIdentity(host)
    if (
      !identity ||
      listed?.workspaceId !== identity.workspaceId ||
      listed.generation !== identity.generation
    )
      return undefined
    return this.ctl.moduleHosts.find(
      (row) => row.device === host && row.online && row.cloudGeneration === identity.generation,
    )
  }
}
