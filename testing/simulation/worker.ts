/** A worker process that runs the seeds sent by runSeeds.ts. */
import {simulate, type SimulationOptions} from './simulate'

export interface SimulationJob extends Pick<SimulationOptions, 'operations'> {
  seed: number
  /** Numbers of the operations to skip. */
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
