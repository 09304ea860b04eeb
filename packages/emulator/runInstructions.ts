import { avrInstruction, type CPU } from 'avr8js'

/** The library's plain loop. The page's build puts the one of `decodeTable.ts` in this file's place. */
export function runInstructions(cpu: CPU, count: number): void {
  for (let done = 0; done < count; done++) {
    avrInstruction(cpu)
    cpu.tick()
  }
}
