import 'vant/es/image-preview/style'
import './imagePreview.css'

/** The viewer with its styles, apart from what a start of the app needs. */
export { showImagePreview } from 'vant/es/image-preview'
