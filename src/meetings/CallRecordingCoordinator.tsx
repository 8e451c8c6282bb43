export {LateCallRecording as CallRecordingCoordinator} from './recording/LateCallRecording'
