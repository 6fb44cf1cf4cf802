import type { Methods } from '../computer/method.ts'
import type { Frames } from '../relay/frames.ts'
import type { Sockets } from '../relay/sockets.ts'
import type { Endpoints } from './endpoint.ts'
import type { Orders } from './order.ts'
import type { World } from './world.ts'

/** Tables whose names no other subject may use. */
export interface Tables {
  /** The relay's HTTP API: "GET /account/me". */
  endpoints: Endpoints
  /** What phones send over their socket, by its type: "im-send". */
  frames: Frames
  /** What phones ask of computers: "fs.list". */
  methods: Methods
  /** What tests and the page at /sandbox can make happen: "rename". */
  orders: Orders
  /** Sockets beside the relay's own, by their address: "/v1/voice/call". */
  sockets: Sockets
}

/** All that the sandbox knows of one subject. */
export type Subject = { [Kind in keyof Tables]?: readonly Tables[Kind][] } & {
  /** Fills a sandbox that has just been started; the people in it have their accounts already. */
  start?(world: World): void
}

export interface Services extends Tables {
  start(world: World): void
}

/** Puts the subjects together and refuses a name that two of them bring. */
export function gather(subjects: Record<string, Subject>): Services {
  const all = Object.values(subjects)
  return {
    endpoints: joined(
      'endpoint',
      all.flatMap(({ endpoints = [] }) => endpoints),
    ),
    frames: joined(
      'frame',
      all.flatMap(({ frames = [] }) => frames),
    ),
    methods: joined(
      'method',
      all.flatMap(({ methods = [] }) => methods),
    ),
    orders: joined(
      'order',
      all.flatMap(({ orders = [] }) => orders),
    ),
    sockets: joined(
      'socket',
      all.flatMap(({ sockets = [] }) => sockets),
    ),
    start(world) {
      for (const { start } of all) start?.(world)
    },
  }
}

/** `/rpc/:id` and `/rpc/:name` are the same address. */
const meaning = (name: string) => name.replace(/:\w+/g, ':')

function joined<Row>(kind: string, tables: readonly Record<string, Row>[]) {
  const names = new Set<string>()
  for (const name of tables.flatMap((table) => Object.keys(table)).map(meaning)) {
    if (names.has(name)) throw new Error(`The ${kind} "${name}" comes twice.`)
    names.add(name)
  }
  return Object.assign({}, ...tables) as Record<string, Row>
}
