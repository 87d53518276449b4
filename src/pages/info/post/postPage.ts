import type { postActionsMixin } from './postActionsMixin'
import type { postLoadMixin } from './postLoadMixin'

type Loaded = InstanceType<typeof postLoadMixin>
type Acting = InstanceType<typeof postActionsMixin>

/** A post page, as its components see it. */
export interface PostPage extends Omit<Loaded, `$${string}`>, Omit<Acting, `$${string}`> {}
