import 'vant/es/image/index.css'
import 'vant/es/loading/index.css'
import 'vant/es/overlay/index.css'
import 'vant/es/popup/index.css'
import 'vant/es/swipe/index.css'
import 'vant/es/swipe-item/index.css'
import 'vant/es/image-preview/index.css'
import './imagePreview.css'

/** The viewer with its styles, apart from what a start of the app needs. Its icons aren't used: their font is large. */
export { showImagePreview } from 'vant/es/image-preview'
