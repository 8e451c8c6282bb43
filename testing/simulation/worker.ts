/** A process that runs one seed after the other, as runSeeds.ts asks for them. */
import {simulate, type SimulationOptions} from './simulate'

export interface SimulationJob extends Pick<SimulationOptions, 'operations'> {
  seed: number
  /** Operations that are left out, by number. */
  without?: readonly number[]
}

process.on('message', ({seed, operations, without}: SimulationJob) => {
  void simulate(seed, {operations, without: new Set(without)}).then(
    run => process.send!(run),
    (error: unknown) => {
      console.error(error)
      process.exit(1)
    },
  )
})
