import { enableAutoUnmount } from '@vue/test-utils'
import { afterEach } from 'vitest'

// Otherwise, observers and timers of components would run on after the last test of a file.
enableAutoUnmount(afterEach)
