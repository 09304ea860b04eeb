/** Which shell commands prove something. A model that edits a file and then runs `ls` has verified nothing. */
import { hasWriteRedirectOrVerb } from '../commands/commandWrites.ts'

const JUDGED_CHARS = 300

/** Text tools are among them because each segment is judged alone: `grep test` tests nothing. */
const NEVER_VERIFIES =
  /^(?:(?:ls|dir|cd|pwd|echo|cls|clear|git\s+(?:status|log|diff|branch)|tasklist|netstat|where|tree|help|ver|grep|find|findstr|rg|sed|awk|head|tail|wc|sort|uniq|cut|tr|diff|strings|which|whoami|date|set|export|source|call|rem|chcp|mkdir|md|copy|robocopy|xcopy)\b|(?:type|more|cat)\s\w)/i

const SIGNS_OF_TEST_OR_BUILD = [
  /\b(?:tests?|check|checker|build|compile|verify|lint|typecheck|tsc|pytest)\b/i,
  /^(?:go\s+vet|gcc|g\+\+|clang|javac|make)/i,
  /-m\s+(?:pytest|unittest)/i,
]
/** Running the program proves something too. */
const SIGNS_OF_VERIFYING = [
  ...SIGNS_OF_TEST_OR_BUILD,
  /^(?:py|node|npm\s+run|npx\s+\S|(?:go|cargo|dotnet)\s+run|java\b)/i,
  /curl\s+-(?:(?!curl\s+-).)*https?:\/\//i,
]

const NEUTRAL_SEGMENT = /^(?:cd|pushd|popd|echo|set|export|chcp|rem)\b/i
const REDIRECT_TO_NOWHERE = /\d?>>?\s*(?:&\s*\d+|nul|\/dev\/null)/gi
/** Substitutions and further lines hold commands that no segment shows. */
const HIDDEN_COMMAND = /[$<]\(|[`\r\n]/

const isVerificationSegment = (segment: string): boolean => shows(SIGNS_OF_VERIFYING, segment)

/** Whether any part of the chain verifies, as in `cd app && npm test`. */
export function isVerificationCommand(command: string): boolean {
  return segmentsOf(command.trim().slice(0, JUDGED_CHARS)).some(isVerificationSegment)
}

/** Whether any part of the chain tests or builds, and does not merely run a program. */
export function isTestOrBuild(command: string): boolean {
  return segmentsOf(command).some((segment) => shows(SIGNS_OF_TEST_OR_BUILD, segment))
}

/** Whether the whole chain does nothing else; for the verifier, whose commands nobody confirms. */
export function isVerificationOnlyCommand(command: string): boolean {
  if (HIDDEN_COMMAND.test(command.trim()) || hasWriteRedirectOrVerb(command)) return false
  const working = segmentsOf(command).filter((segment) => !NEUTRAL_SEGMENT.test(segment))
  return working.length > 0 && working.every(isVerificationSegment)
}

function shows(signs: RegExp[], segment: string): boolean {
  const text = segment.trim()
  return !NEVER_VERIFIES.test(text) && signs.some((sign) => sign.test(text))
}

function segmentsOf(command: string): string[] {
  return command
    .replace(REDIRECT_TO_NOWHERE, ' ')
    .split(/[&|;]/)
    .map((segment) => segment.trim())
    .filter(Boolean)
}
