import Check from 'lucide-react-native/icons/check'
import ExternalLink from 'lucide-react-native/icons/external-link'
import Plus from 'lucide-react-native/icons/plus'
import {Pressable, StyleSheet, View} from 'react-native'
import {isSafeUrlScheme, openUntrustedUrl} from '@/platform/openUntrustedUrl'
import {Button} from '@/ui/kit/Button'
import {labeledGroupProps} from '@/ui/labeledGroupProps'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {noteAiCopy} from '../copy'
import {EmptyState} from '../panels'
import type {NoteAIResearchCard, NoteAIResearchLink} from './cards'

export const getLinkKey = (card: NoteAIResearchCard, link: NoteAIResearchLink) =>
  `${card.id}:${link.url}`

interface ResearchSourcesListProps {
  /** IDs of inserted cards and `getLinkKey`s of inserted links. */
  addedIds: ReadonlySet<string>
  cards: readonly NoteAIResearchCard[]
  errorText: string
  onAddCard: (card: NoteAIResearchCard) => void
  onAddLink: (card: NoteAIResearchCard, link: NoteAIResearchLink) => void
  onFindMore: () => void
}

export function ResearchSourcesList({
  addedIds,
  cards,
  errorText,
  onAddCard,
  onAddLink,
  onFindMore,
}: ResearchSourcesListProps) {
  if (cards.length === 0) {
    return (
      <View style={styles.list}>
        <EmptyState
          title={noteAiCopy.noSourcesTitle}
          text={errorText || noteAiCopy.noSourcesDescription}
        />
        <FindMoreButton onPress={onFindMore} />
      </View>
    )
  }
  return (
    <View style={styles.list}>
      <FindMoreButton onPress={onFindMore} />
      {cards.map(card => (
        <SourceCard
          key={card.id}
          card={card}
          addedIds={addedIds}
          onAddCard={() => onAddCard(card)}
          onAddLink={link => onAddLink(card, link)}
        />
      ))}
    </View>
  )
}

function FindMoreButton({onPress}: {onPress: () => void}) {
  const {amber} = useColors()
  return (
    <Button
      tone="plain"
      label={noteAiCopy.findMore}
      icon={Plus}
      ink={amber}
      onPress={onPress}
      style={styles.more}
    />
  )
}

interface SourceCardProps {
  card: NoteAIResearchCard
  addedIds: ReadonlySet<string>
  onAddCard: () => void
  onAddLink: (link: NoteAIResearchLink) => void
}

function SourceCard({card, addedIds, onAddCard, onAddLink}: SourceCardProps) {
  const themed = useThemedStyles(listStyles)
  const {blue} = useColors()
  const link = card.links[0]
  return (
    <View {...labeledGroupProps(card.title)} style={themed.card}>
      <Text style={themed.title}>{card.title}</Text>
      <Text style={themed.reason}>{card.reason}</Text>
      {link && (
        <Pressable
          role="link"
          disabled={!isSafeUrlScheme(link.url)}
          hitSlop={{top: 6, bottom: 6}}
          onPress={() => openUntrustedUrl(link.url)}
          style={({pressed}) => [styles.link, pressed && styles.pressed]}
        >
          <ExternalLink size={15} color={blue} />
          <TruncatedText numberOfLines={1} style={themed.address}>
            {link.url}
          </TruncatedText>
        </Pressable>
      )}
      <View style={styles.buttons}>
        <AddButton label={noteAiCopy.addCard} isAdded={addedIds.has(card.id)} onPress={onAddCard} />
        {link && (
          <AddButton
            label={noteAiCopy.addLink}
            isAdded={addedIds.has(getLinkKey(card, link))}
            onPress={() => onAddLink(link)}
          />
        )}
      </View>
    </View>
  )
}

interface AddButtonProps {
  label: string
  isAdded: boolean
  onPress: () => void
}

/** Stays enabled after adding, because the same content can be inserted again. */
const AddButton = ({label, isAdded, onPress}: AddButtonProps) => (
  <Button
    tone="soft"
    label={isAdded ? noteAiCopy.added : label}
    icon={isAdded ? Check : undefined}
    iconSize={15}
    onPress={onPress}
    style={styles.add}
    labelStyle={styles.addLabel}
  />
)

const styles = StyleSheet.create({
  list: {gap: 12},
  more: {alignSelf: 'center'},
  add: {flex: 1, minHeight: 40, paddingHorizontal: 8},
  // With this font size, two buttons fit side by side on a narrow phone.
  addLabel: {fontSize: 13, fontWeight: '500'},
  link: {minHeight: 32, flexDirection: 'row', alignItems: 'center', gap: 8},
  buttons: {marginTop: 4, flexDirection: 'row', gap: 8},
  pressed: {opacity: 0.72},
})

const listStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      padding: 14,
      gap: 6,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    title: {fontSize: 15, lineHeight: 20, fontWeight: '700', color: colors.ink},
    reason: {fontSize: 14, lineHeight: 19, color: colors.muted},
    address: {flex: 1, fontSize: 13, lineHeight: 18, color: colors.blue},
  })
