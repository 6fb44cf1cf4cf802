/*
 * Builds a class whose members only choose a controller. While the module loads, the name tables
 * of `routes.ts` become members on its prototype, grouped by way of choosing. A call asks its own
 * `this` for the controller and repeats itself there under the same name. An object that inherits
 * these members but brings its own `target` and `owner` therefore redirects them without defining
 * them again.
 */
import type { Controller } from '../controller.ts'
import { type Forwarded, filledHostArgument, hostArgument, properties, routes } from './routes.ts'

export type Unsubscribe = () => void
export type Attach = (controller: Controller) => Unsubscribe

/** The roads that forwarded members take; a scoped controller has its own. */
export interface Roads {
  readonly primary: Controller
  readonly selectedHost: string | undefined
  regions(): readonly Controller[]
  all(): readonly Controller[]
  owner(device?: string): Controller
  target(device?: string): Controller
  fanIn(attach: Attach): Unsubscribe
  primaryOnly(attach: Attach): Unsubscribe
}

type Members = Record<string, unknown>
type Method = (...args: unknown[]) => unknown

/**
 * The member is looked up at the time of the call, so one that was replaced on a single controller
 * is the one that runs.
 */
const call = (controller: Controller, name: string, args: unknown[]) =>
  ((controller as unknown as Members)[name] as Method).apply(controller, args)

const forwarded = class {} as unknown as abstract new () => Forwarded

/** The members of the app-wide controller that only choose who takes the call. */
export const ForwardingController = forwarded

/**
 * Methods made here are not writable, so assigning to one on an instance throws; a replacement
 * needs `Object.defineProperty`.
 */
const define = (names: readonly string[], member: (name: string) => PropertyDescriptor & ThisType<Roads>) => {
  for (const name of names) {
    Object.defineProperty(ForwardingController.prototype, name, { configurable: true, ...member(name) })
  }
}

const defineMethods = (
  names: readonly string[],
  action: (this: Roads, name: string, args: unknown[]) => unknown,
) =>
  define(names, (name) => ({
    value(...args: unknown[]) {
      return action.call(this, name, args)
    },
  }))

const hostOf = (scope: unknown) => (scope as { host?: string } | undefined)?.host

defineMethods(routes.primary, function (name, args) {
  return call(this.primary, name, args)
})
defineMethods(routes.selected, function (name, args) {
  return call(this.target(), name, args)
})
defineMethods(routes.owner, function (name, args) {
  return call(this.owner(args[0] as string | undefined), name, args)
})
defineMethods(routes.scope, function (name, args) {
  return call(this.target(hostOf(args[0])), name, args)
})
defineMethods(routes.regions, function (name, args) {
  // Results are dropped, and a controller that throws keeps the call from those after it.
  for (const controller of this.regions()) call(controller, name, args)
})
defineMethods(routes.everyone, function (name, args) {
  for (const controller of this.all()) call(controller, name, args)
})
defineMethods(routes.fanIn, function (name, args) {
  return this.fanIn((controller) => call(controller, name, args) as Unsubscribe)
})
defineMethods(routes.primaryListener, function (name, args) {
  return this.primaryOnly((controller) => call(controller, name, args) as Unsubscribe)
})
for (const [name, place] of Object.entries(hostArgument)) {
  defineMethods([name], function (_, args) {
    return call(this.target(args[place] as string | undefined), name, args)
  })
}
for (const [name, place] of Object.entries(filledHostArgument)) {
  // Whoever asks hears of a host that can't be reached in the same way as of a refusal.
  defineMethods([name], async function (_, args) {
    const host = (args[place] as string | undefined) ?? this.selectedHost
    // Places up to the host's are created when the caller left them out: `skillsSetEnabled` has
    // place 3, so a call with two arguments passes on four, the third undefined and the fourth the
    // host.
    const filled = Array.from({ length: Math.max(args.length, place + 1) }, (_, at) =>
      at === place ? host : args[at],
    )
    return call(this.target(host), name, filled)
  })
}

// Reading and writing may reach different controllers: `hostedModels` is read from the target but
// written to the primary. An entry with no second way gets no setter, so assigning to it throws.
for (const [name, [read, write]] of Object.entries(properties)) {
  define([name], () => ({
    get() {
      const controller = read === 'primary' ? this.primary : this.target()
      return (controller as unknown as Members)[name]
    },
    ...(write && {
      set(value: unknown) {
        const written =
          write === 'everyone' ? this.all() : [write === 'primary' ? this.primary : this.target()]
        for (const controller of written) (controller as unknown as Members)[name] = value
      },
    }),
  }))
}
