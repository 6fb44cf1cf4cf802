import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { object, oneOf } from '../../core/shape.ts'
import { colleaguesOf } from './state.ts'

export const colleagueEndpoints: Endpoints = {
  'GET /app/colleagues': signedIn({}, ({ account }) => {
    const computer = account.computers.find(({ old }) => !old)
    return { colleagues: computer ? colleaguesOf(computer) : [], groups: [] }
  }),

  'GET /app/colleagues/oa/session': signedIn({ query: object({ metadata: oneOf('1') }) }, ({ account }) => ({
    colleague: {
      id: 'oa',
      kind: 'oa',
      name: 'OA 专员',
      title: '',
      hostId: '',
      sessionId: `oa-${account.name}`,
    },
    ready: false,
  })),

  'GET /app/im/assistant-private/profiles': signedIn({}, ({ account }) => ({
    profiles: account.computers.map(({ device }) => ({ hostId: device, name: '你的助理' })),
  })),
}
