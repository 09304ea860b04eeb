import { RunLoop } from '@larkspan/emulator/RunLoop.ts'

const loop = new RunLoop((message) => postMessage(message))
addEventListener('message', ({ data }) => loop.receive(data))
