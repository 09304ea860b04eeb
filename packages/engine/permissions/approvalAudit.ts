/**
 * What the policy said about each tool call, and what came of it. Kept in memory only, for a host that shows or checks it;
 * the desktop does neither.
 */
import type { AgentMode, ToolCategory } from '@larkspan/core/types/permissions.ts'

export const MAX_AUDIT_ENTRIES = 5000

export interface ApprovalAuditEntry {
  sessionId?: string
  tool: string
  category: ToolCategory
  mode?: AgentMode
  planApproved: boolean
  decision: 'allow' | 'confirm' | 'reject'
  ts: number
  outcome?: 'allowed-once' | 'rejected' | 'cancelled'
}

const entries: ApprovalAuditEntry[] = []

/** Returns the live entry, to which the outcome is added later. */
export function recordApprovalDecision(fields: Omit<ApprovalAuditEntry, 'ts'>): ApprovalAuditEntry {
  const entry = { ...fields, ts: Date.now() }
  if (entries.push(entry) > MAX_AUDIT_ENTRIES) entries.shift()
  return entry
}

/** Anything but a plain yes or no counts as cancelled. */
export function recordApprovalOutcome(entry: ApprovalAuditEntry, action?: string): void {
  if (action === 'approve') entry.outcome = 'allowed-once'
  else entry.outcome = action === 'reject' ? 'rejected' : 'cancelled'
}

/** Oldest first. */
export function getApprovalAudit(): readonly ApprovalAuditEntry[] {
  return entries
}

export function clearApprovalAudit(): void {
  entries.length = 0
}
