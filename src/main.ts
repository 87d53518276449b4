import App from './App.vue'
import { startApp } from './platform/navigation'
import { routes } from './routes'
import './styles/index.css'

startApp(App, routes).mount('#app')
