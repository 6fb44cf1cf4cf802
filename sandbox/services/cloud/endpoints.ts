/*
 * Serves cloud assistants over HTTP to signed-in phones. A phone claims a workspace, asks for the
 * list until it is ready, posts a command with the generation it knows, and then reads the replies
 * page by page with the returned rpcId. The workspaces themselves, and the keys that make repeats
 * harmless, are kept per account by state.ts.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { count, digits, object, oneOf, optional, record, text } from '../../core/shape.ts'
import { type CloudWorkspace, claimsOf, claimWorkspace, givingOf, workspacesOf } from './state.ts'

export const cloudEndpoints: Endpoints = {
  'GET /cloud/config': signedIn({}, ({ world }) => givingOf(world)),

  'GET /cloud/workspaces': signedIn({}, ({ account }) => ({
    workspaces: workspacesOf(account).map((workspace) => workspace.row()),
  })),

  'POST /cloud/claim': signedIn({ body: object({ requestKey: text }) }, (visit) => {
    const { account, body, world } = visit
    const claims = claimsOf(account)
    const known = claims.get(body.requestKey)
    // Looked up before the capacity check, so a repeated claim still gets its workspace when the
    // status has become "full".
    if (known) return known.row()
    if (givingOf(world).claimStatus === 'full')
      throw new Decline(409, 'CLOUD_CAPACITY_EXHAUSTED', 'CLOUD_CAPACITY_EXHAUSTED')
    // claimWorkspace may return a live workspace that was there already. Only a longer list, say
    // from 0 to 1, means a new one; without this test a repeat would send a ready assistant back
    // to "allocating".
    const before = workspacesOf(account).length
    const workspace = claimWorkspace(account, world)
    if (workspacesOf(account).length > before) void workspace.become('allocating', 'provisioning', 'ready')
    claims.set(body.requestKey, workspace)
    return workspace.row()
  }),

  'POST /cloud/operations': signedIn(
    { body: object({ workspaceId: text, kind: oneOf('delete', 'restart'), requestKey: text }) },
    (visit) => {
      // Looks at workspaces in whatever state, unlike workspaceOf, so that one in "error" can be
      // restarted.
      const workspace = workspacesOf(visit.account).find(
        ({ workspaceId }) => workspaceId === visit.body.workspaceId,
      )
      if (!workspace) throw new Decline(404, 'CLOUD_WORKSPACE_NOT_FOUND', 'CLOUD_WORKSPACE_NOT_FOUND')
      return { generation: workspace.operate(visit.body.kind, visit.body.requestKey) }
    },
  ),

  'POST /cloud/rpc': signedIn(
    {
      body: object({
        workspaceId: text,
        requestId: text,
        expectedGeneration: count,
        command: record,
        binaryBase64: optional(text),
      }),
    },
    (visit) => {
      const { workspaceId, requestId, expectedGeneration, command, binaryBase64 } = visit.body
      const workspace = workspaceOf(visit, workspaceId)
      // A restart raises the generation, so a command written for generation 1 is declined once
      // the workspace is at 2.
      if (workspace.generation !== expectedGeneration)
        throw new Decline(409, 'CLOUD_STALE_IDENTITY', 'CLOUD_STALE_IDENTITY')
      const bytes = binaryBase64 === undefined ? undefined : Buffer.from(binaryBase64, 'base64')
      return { rpcId: workspace.start(requestId, command, bytes).id, requestId }
    },
  ),

  'GET /cloud/rpc/notices': signedIn({ query: object({ workspaceId: text, after: digits }) }, (visit) =>
    workspaceOf(visit, visit.query.workspaceId).notices(visit.query.after),
  ),

  'GET /cloud/rpc/:id': signedIn({ query: object({ after: digits }) }, ({ account, path, query }) => {
    const rpc = workspacesOf(account)
      .map((workspace) => workspace.rpc(path.id ?? ''))
      .find(Boolean)
    // An unknown id counts as done, and the caller's position comes back unchanged, so a phone
    // that polls until done stops.
    if (!rpc) return { responses: [], state: 'unknown', done: true, nextSeq: query.after }
    return { ...rpc.log.page(query.after), state: rpc.done ? 'done' : 'running', done: rpc.done }
  }),
}

/**
 * A workspace that exists but is not ready gets the same 404 as one that doesn't exist.
 */
function workspaceOf({ account }: SignedInVisit, id: string): CloudWorkspace {
  const workspace = workspacesOf(account).find(
    ({ workspaceId, state }) => workspaceId === id && state === 'ready',
  )
  if (!workspace) throw new Decline(404, 'CLOUD_WORKSPACE_NOT_FOUND', 'CLOUD_WORKSPACE_NOT_FOUND')
  return workspace
}
