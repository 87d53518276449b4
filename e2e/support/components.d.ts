/** Modules of the platform layer import components, whose types these tests don't use. */
declare module '*.vue' {
  import type { Component } from 'vue'
  const component: Component
  export default component
}
