/*
 * Sends mail commands to the sandbox's control address and turns each reply into a result or an
 * error. `askServer` and `fetchImage` share `order`, where the kinds of failure are told apart.
 */
import { Refusal } from '../plugin.ts'

export interface Server {
  host: string
  port: number
  encryption: 'tls' | 'starttls' | 'none'
  username: string
}

/** Servers with their passwords, as a person enters them. */
export interface Profile {
  imap: Server
  smtp: Server
  imapPassword: string
  smtpPassword: string
}

export interface Login {
  email: string
  secret: string
  /** Found by itself when missing. */
  server?: Server
}

async function order(fields: object, signal?: AbortSignal): Promise<Record<string, unknown>> {
  let response: Response
  try {
    response = await fetch('/sandbox/control', {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(fields),
      ...(signal && { signal }),
    })
  } catch {
    // A cancelled request fails here too; it has to end with the signal's own reason and not pass
    // for an unreachable server.
    signal?.throwIfAborted()
    throw new Refusal('The mail server cannot be reached', 'UNREACHABLE')
  }
  const answer = await response.json()
  // A plain error, unlike a `Refusal`, is noted as a fault by the bridge.
  if (!response.ok) throw new Error(answer.error)
  if (answer.refused === 'silence') return silence(signal)
  if (answer.refused === 'lost') throw new Refusal('The connection was lost', 'UNREACHABLE')
  if (answer.refused) throw new Refusal(answer.message, answer.refused)
  return answer
}

/**
 * Plays a server that never answers: the promise never resolves, and only an abort rejects it.
 */
const silence = (signal?: AbortSignal) =>
  new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))

/** Talks to a mail server until the signal ends it. */
export const askServer = async <Answer>(
  login: Login,
  command: string,
  params: object,
  signal: AbortSignal,
): Promise<Answer> => (await order({ action: 'mailServer', login, command, params }, signal)).answer as Answer

export const fetchImage = (url: string) => order({ action: 'mailImage', url })
