/** A jumper wire between two holes. */
export function Logo() {
  return (
    <svg
      viewBox="0 0 24 24"
      stroke="currentColor"
      strokeWidth="3"
      fill="currentColor"
      role="img"
      aria-label="Larkspan"
    >
      <path d="M4 17C4 2.5 20 2.5 20 17" fill="none" />
      <circle cx="4" cy="19" r="1.6" />
      <circle cx="20" cy="19" r="1.6" />
    </svg>
  )
}
