/**
 * `node scripts/release.mjs <private key file> <folder> [notes file]`: writes the last commit as a package, and the
 * signed feed that offers it, into a folder that is then served as it is. Keep the key outside the repository.
 */
import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { root } from './places.mjs'

const [keyFile, folder, notesFile] = process.argv.slice(2)
if (!folder) throw new Error('Usage: node scripts/release.mjs <private key file> <folder> [notes file]')

if (existsSync(keyFile)) writeRelease()
else makeKeys()

function writeRelease() {
  const git = (...args) => execFileSync('git', args, { cwd: root })
  const { version } = JSON.parse(git('show', 'HEAD:package.json'))
  const url = `larkspan-${version}.tgz`
  mkdirSync(folder, { recursive: true })
  git('archive', '--format=tar.gz', `--output=${resolve(folder, url)}`, 'HEAD')

  const sha256 = createHash('sha256')
    .update(readFileSync(join(folder, url)))
    .digest('hex')
  const manifest = JSON.stringify({
    version,
    notes: notesFile && readFileSync(notesFile, 'utf8'),
    url,
    sha256,
  })
  const signature = sign(null, Buffer.from(manifest), readFileSync(keyFile)).toString('base64')
  writeFileSync(join(folder, 'feed.json'), JSON.stringify({ manifest, signature }))
  console.log(`Version ${version} is in ${folder}; its feed is feed.json.`)
}

function makeKeys() {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  writeFileSync(keyFile, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
  writeFileSync(join(root, 'resources', 'update-key.pub'), publicKey.export({ type: 'spki', format: 'pem' }))
  console.log('A new pair of keys was made. Commit resources/update-key.pub, then run this again.')
}
