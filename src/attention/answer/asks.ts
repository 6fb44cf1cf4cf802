import type { OutboundCallProposal } from '#shared/calls/proposal.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'

export interface PermissionRequest {
  title?: string
  toolName?: string
  description?: string
  command?: string
  paths?: readonly string[]
  risk?: string
  outsideWorkspace?: boolean
}

export interface PermissionDecision {
  behavior: 'allow' | 'deny'
  scope: 'once' | 'session' | 'always'
}

export interface QuestionOption {
  /** What is answered when the option is chosen. */
  value: string
  label: string
  description?: string
}

/** A browser on the computer in which the assistant needs the user's hand. */
export interface BrowserTakeoverRequest {
  id: string
  url: string
  tabId: string
}

export interface QuestionRequest extends Pick<PermissionRequest, 'description' | 'command' | 'paths'> {
  question?: string
  options: readonly QuestionOption[]
  multiSelect?: boolean
  allowFreeText?: boolean
  secret?: boolean
  browserTakeover?: BrowserTakeoverRequest
  imageBase64?: string
  imageMediaType?: string
  /** Calls that are placed once the answer is "call". */
  outboundCall?: OutboundCallProposal
}

export interface QuestionAnswer {
  selected: readonly string[]
  freeText?: string
  images?: readonly ImagePart[]
}

/** What the assistant waits for. */
export interface OpenAsks {
  permission?: {
    permissionId: string
    request: PermissionRequest
    /** Why the last answer didn't reach the computer. */
    error?: string
  }
  question?: {
    questionId: string
    request: QuestionRequest
    error?: string
  }
}
