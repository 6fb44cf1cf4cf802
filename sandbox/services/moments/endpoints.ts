import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { count, object } from '../../core/shape.ts'

export const momentEndpoints: Endpoints = {
  'GET /app/im/moments/badge': signedIn({}, () => ({ unseen: 0, latestAt: 0, notices: 0 })),
  'POST /app/im/moments/seen': signedIn({ body: object({ at: count }) }, () => ({ ok: true })),
}
