import AlertCircle from 'lucide-react-native/icons/circle-alert'
import {useState} from 'react'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {formatDate, formatTime, toDate} from '@/i18n/dates'
import {useTranslation} from '@/i18n/i18n'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Sheet} from '@/ui/Sheet'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {extractTextFromNoteContent} from '../model/noteContent'
import {findFirstText} from '../replyFields'
import type {CalendarEvent, ConflictKind, Note, SyncConflict, Task} from '../types'
import {trimToFirstDifference} from '../ops/trimToFirstDifference'

type ConflictRecord = Task | Note | CalendarEvent

interface SyncConflictSheetProps {
  /** The sheet is open while this is set. */
  conflict: (SyncConflict & {local: ConflictRecord}) | null
  isResolving: boolean
  onClose: () => void
  onRetry: () => void
  onKeepLocal: () => void
  onUseRemote: () => void
  onSaveLocalCopy: () => void
}

export function SyncConflictSheet({
  conflict,
  isResolving,
  onClose,
  onRetry,
  ...choices
}: SyncConflictSheetProps) {
  const {t} = useTranslation()
  // Keeps the last conflict while the sheet closes, so its content stays visible.
  const [shown, setShown] = useState(conflict)
  if (conflict && conflict !== shown) setShown(conflict)
  return (
    <Sheet
      visible={conflict !== null}
      title={t('sync.conflictTitle')}
      snapPoints={['72%']}
      // A fixed height, so that the sheet doesn't resize when the remote version arrives.
      fillSnapPoint
      onClose={() => {
        if (!isResolving) onClose()
      }}
      // The footer doesn't scroll, so users see all choices before they press the first, which overwrites a version.
      footer={shown && <Choices conflict={shown} isResolving={isResolving} {...choices} />}
    >
      {shown && <Versions conflict={shown} isResolving={isResolving} onRetry={onRetry} />}
    </Sheet>
  )
}

interface ConflictProps extends Pick<SyncConflictSheetProps, 'isResolving'> {
  conflict: NonNullable<SyncConflictSheetProps['conflict']>
}

function Versions({
  conflict: {kind, local, remote, loading, error},
  isResolving,
  onRetry,
}: ConflictProps & Pick<SyncConflictSheetProps, 'onRetry'>) {
  const {t} = useTranslation()
  const styles = useThemedStyles(createStyles)
  const colors = useColors()
  return (
    <View style={styles.content}>
      <View style={styles.introduction}>
        <View style={styles.mark}>
          <AlertCircle size={20} color={colors.amber} />
        </View>
        <View style={styles.introductionText}>
          <Text style={styles.lead}>{t('sync.conflictSubtitle')}</Text>
          <Text style={styles.body}>{t('sync.conflictBody')}</Text>
        </View>
      </View>

      <VersionCard
        label={t('sync.yourVersion')}
        record={local}
        other={remote}
        kind={kind}
        tone="local"
      />
      {loading && (
        <View style={styles.loading}>
          <ActivityIndicator size="small" color={colors.muted} />
          <Text style={styles.body}>{t('sync.loadingCloud')}</Text>
        </View>
      )}
      {remote && (
        <VersionCard
          label={t('sync.cloudVersion')}
          record={remote}
          other={local}
          kind={kind}
          tone="remote"
        />
      )}
      {error !== null && !remote && (
        <View style={styles.error} accessibilityLiveRegion="polite">
          <Text style={styles.errorText}>{t('sync.loadCloudFailed')}</Text>
          <PrimaryButton
            small
            variant="outline"
            label={t('common.retry')}
            disabled={isResolving}
            onPress={onRetry}
            style={styles.retry}
          />
        </View>
      )}
    </View>
  )
}

function Choices({
  conflict: {kind, remote, error},
  isResolving,
  onKeepLocal,
  onUseRemote,
  onSaveLocalCopy,
}: ConflictProps &
  Pick<SyncConflictSheetProps, 'onKeepLocal' | 'onUseRemote' | 'onSaveLocalCopy'>) {
  const {t} = useTranslation()
  const styles = useThemedStyles(createStyles)
  const disabled = !remote || isResolving
  return (
    <View style={styles.choices}>
      {error !== null && remote && (
        <Text accessibilityLiveRegion="polite" style={styles.errorText}>
          {t('sync.applyFailed')}
        </Text>
      )}
      <PrimaryButton
        label={t('sync.useMine')}
        disabled={disabled}
        loading={isResolving}
        onPress={onKeepLocal}
      />
      <PrimaryButton
        variant="outline"
        label={t('sync.useCloud')}
        disabled={disabled}
        onPress={onUseRemote}
      />
      {kind === 'note' && (
        <PrimaryButton
          variant="soft"
          label={t('sync.keepMyCopy')}
          disabled={disabled}
          onPress={onSaveLocalCopy}
        />
      )}
    </View>
  )
}

/** For a call, `text` is the transcript, and what the user wrote is only in the document. */
const getNotePreview = ({kind, content, text, summary}: Note) =>
  findFirstText(kind === 'call' && extractTextFromNoteContent(content), text, summary)

const previewOf = (record: ConflictRecord, kind: ConflictKind) =>
  kind === 'note'
    ? getNotePreview(record as Note)
    : findFirstText(
        (record as Task | CalendarEvent).description,
        kind === 'event' ? (record as CalendarEvent).location : null,
      )

function VersionCard({
  label,
  record,
  other,
  kind,
  tone,
}: {
  label: string
  record: ConflictRecord
  /** The conflicting version, to show the differences; null until it has been fetched. */
  other: ConflictRecord | null
  kind: ConflictKind
  tone: 'local' | 'remote'
}) {
  const {t} = useTranslation()
  const styles = useThemedStyles(createStyles)
  const {updatedAt} = record
  const preview = previewOf(record, kind)
  const otherPreview = other && previewOf(other, kind)
  return (
    <View style={[styles.card, tone === 'remote' && styles.remoteCard]}>
      <Text style={styles.label}>{label}</Text>
      <TruncatedText style={styles.title} numberOfLines={2}>
        {record.title?.trim() || t('common.untitled')}
      </TruncatedText>
      <TruncatedText style={styles.body} numberOfLines={3}>
        {preview
          ? trimToFirstDifference(preview, otherPreview || preview)
          : t(kind === 'note' ? 'common.emptyNote' : 'common.noDescription')}
      </TruncatedText>
      <Text style={styles.time}>
        {toDate(updatedAt)
          ? t('sync.updatedAt', {date: formatDate(updatedAt), time: formatTime(updatedAt)})
          : t('sync.updatedUnknown')}
      </Text>
    </View>
  )
}

const createStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    content: {gap: 12},
    choices: {gap: 8},
    introduction: {flexDirection: 'row', gap: 12},
    introductionText: {flex: 1, gap: 4},
    mark: {
      width: 40,
      height: 40,
      borderRadius: 20,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.amberSoft,
    },
    lead: {fontSize: 16, lineHeight: 22, fontWeight: '600', color: colors.ink},
    body: {fontSize: 14, lineHeight: 20, color: colors.muted},
    card: {
      gap: 6,
      padding: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.cream,
    },
    remoteCard: {backgroundColor: colors.blueSoft, borderColor: colors.blueSoft},
    label: {fontSize: 12, lineHeight: 16, fontWeight: '600', color: colors.muted},
    title: {fontSize: 16, lineHeight: 22, fontWeight: '600', color: colors.ink},
    time: {fontSize: 12, lineHeight: 16, color: colors.muted},
    loading: {flexDirection: 'row', alignItems: 'center', gap: 10, paddingVertical: 8},
    error: {
      gap: 10,
      alignItems: 'flex-start',
      padding: 14,
      borderRadius: radii.lg,
      backgroundColor: colors.roseSoft,
    },
    errorText: {fontSize: 14, lineHeight: 20, color: colors.rose},
    retry: {borderColor: colors.rose},
  })
