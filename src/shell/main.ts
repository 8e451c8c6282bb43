/**
 * Where the app begins. What its first drawing waits for is asked of the device first of all, and comes
 * while everything else is still being read.
 */
// For changes to show while developing, this has to stand above the rest.
import '@expo/metro-runtime'
import '@/platform/fonts'
import './start'
import 'expo-router/entry'
