/** The platform's modules name components that no test looks into. */
declare module '*.vue' {
  import type { Component } from 'vue'
  const component: Component
  export default component
}
