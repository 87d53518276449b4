import type { postActionsMixin } from './postActionsMixin'
import type { postLoadMixin } from './postLoadMixin'

type Loaded = InstanceType<typeof postLoadMixin>
type Acting = InstanceType<typeof postActionsMixin>

/** The page of a post, as the components on it see it. */
export interface PostPage extends Omit<Loaded, `$${string}`>, Omit<Acting, `$${string}`> {}
