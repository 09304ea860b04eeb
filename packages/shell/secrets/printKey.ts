/** A program of its own: prints this user's key from the system's key store, making one the first time. */
import { randomBytes } from 'node:crypto'
import { Entry } from '@napi-rs/keyring'

// Left to itself the package falls back on a Linux store that is emptied at reboot, and the settings with it.
const entry = new Entry('Larkspan', 'settings-key', { linux: { store: 'secret-service' } })
if (!entry.getPassword()) entry.setPassword(randomBytes(32).toString('hex'))
process.stdout.write(entry.getPassword() ?? '')
