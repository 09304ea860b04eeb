/**
 * Makes a store: called in a component with a selector it redraws when the selected value changes, and
 * `getState`, `setState` and `subscribe` serve everybody else. Values are compared by identity, so a selector that
 * builds a new list or record each time redraws for ever: select fields.
 */
export { create as makeStore } from 'zustand'
