export {InviteLinkScreen as default} from '@/shell/screens'
