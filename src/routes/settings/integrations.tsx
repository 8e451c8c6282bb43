export {SettingsIntegrationsRoute as default} from '@/settings/SettingsIntegrationsRoute'
