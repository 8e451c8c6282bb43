/** A process that runs one seed after the other, as runSeeds.ts asks for them. */
import {simulate} from './simulate'

process.on('message', seed => {
  void simulate(seed as number).then(
    run => process.send!(run),
    (error: unknown) => {
      console.error(error)
      process.exit(1)
    },
  )
})
