/** For a question to the user: what would be started, in the words of who brings it. */
import { inTrueOrder } from './inTrueOrder.ts'
import './ProgramList.css'

export function ProgramList({ programs }: { programs: string[] }) {
  return (
    <ul className="program-list">
      {programs.map((program) => (
        <li key={program}>{inTrueOrder(program)}</li>
      ))}
    </ul>
  )
}
