import {Component, type ReactNode} from 'react'

/**
 * Stands for the parts of packages that the bundler leaves out (see metro.config.js): what else in them
 * asks "is this one of yours?", or puts the app into it.
 */
export default class BundlerStub extends Component {}

export const HelmetProvider = ({children}: {children: ReactNode}) => children
