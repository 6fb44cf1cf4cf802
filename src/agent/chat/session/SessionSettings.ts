/*
 * Builds the parts that hold a conversation's settings over one shared binding, and sets them
 * going together. The constructor wires them up from the same binding, transcript and notices. The
 * loads and followers launched here wait for start(), whose returned function ends the followers
 * again.
 */
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { ConversationSurroundings } from '../surroundings.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { ColleaguePlace } from './ColleaguePlace.ts'
import { FusionSettings } from './FusionSettings.ts'
import { HostCapabilities } from './HostCapabilities.ts'
import { ModelChoice } from './ModelChoice.ts'
import { PhoneThinking } from './PhoneThinking.ts'

interface Parts {
  binding: ConversationBinding
  transcript: TranscriptStore
  notices: ConversationNotices
  rosterFor: ConversationSurroundings['rosterFor']
  /** The session's working folder. */
  cwd: () => string
}

/** Who works in a conversation, with what, and what its computer can do. */
export class SessionSettings {
  readonly capabilities: HostCapabilities
  readonly models: ModelChoice
  readonly fusion: FusionSettings
  readonly phoneThinking: PhoneThinking
  readonly colleague: ColleaguePlace

  constructor(private readonly parts: Parts) {
    const { binding, transcript, notices, rosterFor, cwd } = parts
    this.capabilities = new HostCapabilities(binding)
    this.models = new ModelChoice(binding, transcript, notices, cwd)
    this.fusion = new FusionSettings(binding, notices)
    this.phoneThinking = new PhoneThinking(binding, notices)
    this.colleague = new ColleaguePlace(binding, transcript, rosterFor)
  }

  start() {
    const { binding, transcript } = this.parts
    // Just these two hand back a function that stops them, and phone thinking is followed on a
    // phone only. The requests below are not awaited, so start() returns its stop function before
    // they have answered.
    const stops = [this.colleague.start(), ...(binding.isPhone ? [this.phoneThinking.follow()] : [])]
    void this.fusion.load()
    binding.observeModel(transcript.currentWindowRecord)
    void binding.ctl.fetchHosted()
    // The call names no host, so it is made only while the controller's host is the one this
    // conversation is bound to.
    if (binding.ctl.host === binding.host) void binding.ctl.fetchLocalModels()
    return () => {
      for (const stop of stops) stop()
    }
  }
}
