const {getDefaultConfig} = require('expo/metro-config')
const {writeEditorPage} = require('./scripts/editorPage.cjs')

writeEditorPage()

const config = getDefaultConfig(__dirname)

/** Compares versions of packages while developing; nothing calls it in a build. */
const VERSION_CHECK = /platform-specific\/workletsVersion(\.js)?$/

config.resolver.resolveRequest = ({dev, resolveRequest, ...rest}, name, platform) =>
  !dev && VERSION_CHECK.test(name)
    ? {type: 'empty'}
    : resolveRequest({...rest, dev, resolveRequest}, name, platform)

module.exports = config
