/*
 * Answers a signed-in request for notifications with an empty list, whatever since says.
 */
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { digits, object } from '../../core/shape.ts'

export const workbenchEndpoints: Endpoints = {
  'GET /app/im/results/notifications': signedIn({ query: object({ since: digits }) }, () => ({
    notifications: [],
  })),
}
