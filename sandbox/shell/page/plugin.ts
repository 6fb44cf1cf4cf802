import type { Reader } from '../../core/shape.ts'

/** One operation of a plug-in: how its request must look, and what the phone does about it. */
export interface Method {
  read: Reader<unknown>
  run(request: never): unknown
}

/** The operations of a plug-in by name. */
export type Plugin = Record<string, Method>

export const method = <Request>(
  read: Reader<Request>,
  run: (request: Request) => unknown = () => undefined,
): Method => ({ read, run })

/** The phone refuses what was asked for, as the app has to expect. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code?: string,
  ) {
    super(message)
  }
}
