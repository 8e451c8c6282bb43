const {getDefaultConfig} = require('expo/metro-config')
const {writeEditorPage} = require('./scripts/editorPage.cjs')

writeEditorPage()

module.exports = getDefaultConfig(__dirname)
