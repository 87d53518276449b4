/** Imported by modules of the platform layer. These tests don't use the types of components. */
declare module '*.vue' {
  import type { Component } from 'vue'
  const component: Component
  export default component
}
