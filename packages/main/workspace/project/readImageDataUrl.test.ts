import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { say } from '../../base/say.ts'
import { readImageDataUrl } from './readImageDataUrl.ts'

const PNG = Buffer.from('89504e470d0a1a0a', 'hex')

test.each([
  ['a.PNG', 'data:image/png;base64,iVBORw0KGgo='],
  ['a.webp', 'data:image/webp;base64,'],
  ['png.jpg', say('image.notAnImage')],
  ['big.png', say('image.tooLarge')],
  ['a.gif', say('image.unsupported')],
  ['gone.png', say('image.gone')],
  ['../outside.png', say('image.outside')],
  ['link.png', 'Access denied'],
])('%s gives %s', async (path, answer) => {
  const root = tempFolder({
    'outside.png': PNG,
    'w/a.PNG': PNG,
    'w/png.jpg': PNG,
    'w/a.webp': 'RIFF1234WEBP',
    'w/big.png': Buffer.alloc(5 * 1024 * 1024 + 1),
  })
  symlinkSync('../outside.png', join(root, 'w/link.png'))
  expect(await readImageDataUrl(path, join(root, 'w')).catch(String)).toContain(answer)
})
