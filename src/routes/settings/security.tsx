export {SettingsSecurityRoute as default} from '@/settings/SettingsSecurityRoute'
