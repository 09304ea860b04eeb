/** Here the browser's types describe `fetch`, also for the core's modules that a test imports. They lack Node.js's option. */
interface RequestInit {
  dispatcher?: unknown
}
