import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { expect, test } from 'vitest'
import { addPlugin } from '../../plugins/testing/freshProfile.ts'
import { profileWithCli } from '../testing/profileWithCli.ts'
import { libraryHandlers } from './handlers.ts'

test('when an old index cannot be renewed, platforms are found among the stored ones', async () => {
  const platforms = [{ id: 'a:avr' }, { id: 'a:sam' }, { id: 'mine:avr', manually_installed: true }]
  profileWithCli(`
    [ "$1 $2" = "core search" ] && { echo '{"error":"Some indexes could not be updated."}' >&2; exit 1; }
    echo '${JSON.stringify({ platforms })}'`)
  addPlugin(ARDUINO_PLUGIN_ID)
  const search = (query: string) => libraryHandlers['core:search']({ query })
  expect((await search('AVR')).map(({ id }) => id)).toEqual(['a:avr'])
  await expect(search('esp32')).rejects.toThrow('Some indexes')
})
