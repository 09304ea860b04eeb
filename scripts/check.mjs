/** The checks that need no run: formatting, lint, floors, and every package's types against the world it may use. */
import { spawn } from 'node:child_process'
import { globSync } from 'node:fs'
import { availableParallelism } from 'node:os'

const projects = globSync(['packages/*/tsconfig.json', 'tools/*/tsconfig.json', 'tests/tsconfig.json'])
const jobs = [
  ['biome', 'check', '.'],
  ['node', 'scripts/checkFloors.mjs'],
  ...projects.map((project) => ['tsc', '-p', project]),
]
let failures = 0

await Promise.all(Array.from({ length: availableParallelism() }, runJobs))
console.log(
  failures === 0 ? `${projects.length} packages and their formatting are sound` : `${failures} checks failed`,
)
process.exitCode = failures === 0 ? 0 : 1

async function runJobs() {
  for (let job = jobs.shift(); job; job = jobs.shift()) {
    const [program, ...args] = job
    const { code, output } = await run(`node_modules/.bin/${program}`, args)
    if (code === 0) continue
    failures++
    console.log(`${job.join(' ')}\n${output}`)
    if (/Formatter would have printed|Safe fix:/.test(output))
      console.log('`npm run fix` mends the formatting, and whatever has a safe fix.\n')
  }
}

function run(program, args) {
  return new Promise((resolve) => {
    const child = spawn(program, args, {
      stdio: ['ignore', 'pipe', 'pipe'],
      shell: process.platform === 'win32',
    })
    let output = ''
    child.stdout.on('data', (data) => (output += data))
    child.stderr.on('data', (data) => (output += data))
    child.on('error', (error) => resolve({ code: 1, output: String(error) }))
    child.on('close', (code) => resolve({ code, output }))
  })
}
