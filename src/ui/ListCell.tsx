/** What a windowed list puts each row in. */
export {View as ListCell} from 'react-native'
