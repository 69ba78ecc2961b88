/*
 * Importing this waits for the build and throws if it failed.
 */
import { inject } from 'vitest'

const { ok } = await fetch(inject('built'))
if (!ok) throw new Error('The app could not be built')
