import 'vant/es/image/index.css'
import 'vant/es/loading/index.css'
import 'vant/es/overlay/index.css'
import 'vant/es/popup/index.css'
import 'vant/es/swipe/index.css'
import 'vant/es/swipe-item/index.css'
import 'vant/es/image-preview/index.css'
import './imagePreview.css'

/**
 * The image viewer with its styles, in a chunk that the start doesn't load. Its icon font is large and
 * therefore left out.
 */
export { showImagePreview } from 'vant/es/image-preview'
