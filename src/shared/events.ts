/**
 * Window events by which screens and stores that hold no reference to one another talk. A listener runs
 * inside the dispatch; an event that nobody hears is lost, so senders that need delivery also keep a slot.
 * `undefined` stands for an event without detail.
 */
export interface AppEvents {
  'tovra:assistant-onboarding': { account: string; host: string; state: unknown }
  /** What somebody has clocked on a working day. */
  'tovra:attendance-clocked': { org: string; day: string; in: boolean; out: boolean }
  'tovra:attendance-notice': Record<string, unknown>
  'tovra:attendance-open': { org: string; day: string; recipient?: string; kind?: string }
  'tovra:attention-open': { host: string; id: string }
  'tovra:attention-refresh': undefined
  'tovra:avatar-changed': string
  'tovra:cloud-directory-changed': undefined
  'tovra:identity-required': {
    code: 'phone_binding_required'
    message: string
    action: string
    source: 'account' | 'oa' | 'im' | 'chat'
  }
  'tovra:im-open': ImOpenRequest
  'tovra:im-shown': undefined
  'tovra:ios-push-route': undefined
  'tovra:ipad-keyboard': undefined
  'tovra:message-edit-menu': undefined
  'tovra:native-back': undefined
  /** Somebody follows a notification to a place of the app, and what lies over all places makes room. */
  'tovra:notification-followed': undefined
  'tovra:oa-route-draft': {
    sessionId: string
    from: string
    to: string
    hadAttachments: boolean
    failed?: boolean
  }
  'tovra:send-mode': undefined
  'tovra-auto-read-changed': boolean
  'tovra-im-auto-read-changed': boolean
  'tovra-recent-models': undefined
}

/** A conversation id, "view:" and a view's name, or a record that says more. */
export type ImOpenRequest =
  string | { view: 'chats' | 'contacts' | 'moments' } | { account: string; conv: string; seq: number }

type Plain = { [Name in keyof AppEvents]: AppEvents[Name] extends undefined ? Name : never }[keyof AppEvents]

/** Tells everyone who listens, before it returns; false when a listener cancelled the event. */
export function emit<Name extends keyof AppEvents>(
  name: Name,
  ...[detail]: Name extends Plain ? [] : [detail: AppEvents[Name]]
): boolean {
  return window.dispatchEvent(new CustomEvent(name, { detail, cancelable: true }))
}

/** Calls back with the detail of each such event; the answer stops it. */
export function listen<Name extends keyof AppEvents>(
  name: Name,
  listener: (detail: AppEvents[Name], event: Event) => void,
) {
  const handler = (event: Event) => listener((event as CustomEvent<AppEvents[Name]>).detail, event)
  window.addEventListener(name, handler)
  return () => window.removeEventListener(name, handler)
}
