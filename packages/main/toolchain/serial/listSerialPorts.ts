/** The serial ports of this machine. */

export interface SerialPortInfo {
  path: string
  manufacturer?: string
  pnpId?: string
}

/** Throws when the system cannot list them, as a Linux without `udevadm` cannot. */
export async function listSerialPorts(): Promise<SerialPortInfo[]> {
  // Native code, which the program's start does not have to wait for.
  const { SerialPort } = await import('serialport')
  return SerialPort.list()
}
