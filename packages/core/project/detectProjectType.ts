/** The built-in project types, and the guess of a folder's type from the names of its files. */

export const PROJECT_TYPES = [
  'arduino',
  'firmware',
  'node',
  'python',
  'cpp',
  'rust',
  'generic',
  'product',
] as const
export type ProjectType = (typeof PROJECT_TYPES)[number]

export const PROJECT_TYPE_LABELS: Record<ProjectType, string> = {
  arduino: 'Arduino',
  firmware: '固件 (Firmware)',
  node: 'Node.js',
  python: 'Python',
  rust: 'Rust',
  cpp: 'C/C++',
  generic: '通用',
  product: '产品',
}

const MARKER_FILES: [ProjectType, string[]][] = [
  ['firmware', ['platformio.ini', 'sdkconfig', 'sdkconfig.h']],
  ['node', ['package.json']],
  ['python', ['pyproject.toml', 'requirements.txt', 'setup.py']],
  ['rust', ['Cargo.toml']],
  ['cpp', ['CMakeLists.txt', 'Makefile']],
]

const SOURCES: [ProjectType, RegExp][] = [
  ['python', /\.py$/i],
  ['node', /\.[cm]?[jt]s$/i],
  ['rust', /\.rs$/i],
  ['cpp', /\.(c|cc|cpp|cxx)$/i],
  // Its scripts run in a browser.
  ['generic', /\.html?$/i],
]

/** From bare file names; the first rule that matches decides. A product is never guessed. */
export function detectProjectType(fileNames: readonly string[]): ProjectType {
  const has = (ending: RegExp) => fileNames.some((name) => ending.test(name))
  if (has(/\.(ino|pde)$/i)) return 'arduino'
  const marked = MARKER_FILES.find(([, markers]) => markers.some((name) => fileNames.includes(name)))
  if (marked) return marked[0]
  const [type = 'generic', ...others] = SOURCES.flatMap(([type, ending]) => (has(ending) ? type : []))
  return others.length > 0 ? 'generic' : type
}
