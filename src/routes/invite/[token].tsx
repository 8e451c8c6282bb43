export {InviteLinkScreen as default} from '@/note-editor/InviteLinkScreen'
