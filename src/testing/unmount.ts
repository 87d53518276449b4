import { enableAutoUnmount } from '@vue/test-utils'
import { afterEach } from 'vitest'

// What a component started, such as a list's look at the screen, would else go on after the last test of its file.
enableAutoUnmount(afterEach)
