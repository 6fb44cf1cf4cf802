import type { OaPerson, OaRole } from '#shared/office/members.ts'
import type { OaFormField } from './forms/formFields.ts'

export interface OaFlowStep {
  approvers: readonly OaPerson[]
  /** Whether one of them is enough. */
  mode: 'any' | 'all'
}

interface OaTypeCapabilities {
  iconUpdate: boolean
  approvalFormV2: boolean
  approvalLinks: boolean
  flowPreview: boolean
}

/** A kind of approval, as an organisation has designed it. */
export interface OaApprovalType {
  id: string
  name: string
  icon: string
  category: string
  fields: readonly OaFormField[]
  /** Its form, flow or audience holds more than this app knows: saved from here, it would lose that. */
  hasUnknownParts?: boolean
  /** Without it everybody may start one. */
  visibility?: {
    all: boolean
    members: readonly OaPerson[]
    departments: readonly string[]
    roles: readonly OaRole[]
  }
  flow: {
    steps: readonly OaFlowStep[]
    cc: readonly OaPerson[]
    /** The relay chooses the steps by them; only their number is shown. */
    rules?: readonly unknown[]
  }
  capabilities: OaTypeCapabilities
}
