// A thread for the local cloud platform and web service. Their database calls and large uploads would otherwise
// hold up the main process, and with it the slide that the operator has just called for.
import { parentPort, workerData } from 'node:worker_threads'
import { type LocalServicesOptions, startLocalServices } from '../../services'

const { stop, ...addresses } = await startLocalServices(workerData as LocalServicesOptions)
parentPort?.postMessage(addresses)
parentPort?.once('message', stop)
