import { buildWorkerForTests } from '../../main/workers/build.fixture'

/** Whatever is opened is read in a process of its own. Tests of the sources would find it as it was built last. */
export default async function buildReader() {
  for (const name of ['reader', 'pdf', 'copy']) await buildWorkerForTests(`${name}-worker`)
}
