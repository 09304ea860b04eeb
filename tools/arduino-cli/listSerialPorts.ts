/** The USB serial ports, from the same source as the `serialport` package, so that both see a virtual board. */
import { runProcess } from '@larkspan/system/runProcess.ts'

export interface UsbPort {
  address: string
  vid: string
  pid: string
  serialNumber: string | undefined
}

export async function listSerialPorts(): Promise<UsbPort[]> {
  const run = await runProcess('udevadm', ['info', '-e'], { timeoutMs: 10_000 })
  if (!run.ok) throw new Error(`Error detecting boards: ${run.error}`)
  return run.stdout.split('\n\n').flatMap((device) => {
    const field = (name: string) => new RegExp(`^E: ${name}=(.*)`, 'm').exec(device)?.[1]
    const [address, vid, pid] = ['DEVNAME', 'ID_VENDOR_ID', 'ID_MODEL_ID'].map(field)
    if (!address || !/tty(ACM|USB)\d+$/.test(address) || !vid || !pid) return []
    return { address, vid: `0x${vid}`, pid: `0x${pid}`, serialNumber: field('ID_SERIAL_SHORT') }
  })
}
