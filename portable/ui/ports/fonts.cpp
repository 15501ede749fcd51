/*
 * Gives each distinct family, size and style a fixed index and makes the platform's font for it at
 * a given scale when somebody first asks. Indexes and keys live on in one shared cache, while the
 * device fonts come and go: beyond a set number the one made first is dropped. Measuring goes
 * through EnsureFontForScale, except in FontMetricsForSize, which reckons from the size alone.
 * Since that call may drop another font, the reference it returns must not be held across the next
 * one.
 */
#include "portable/ui/ports/fonts.h"

#include <deque>
#include <map>
#include <vector>

#include "portable/ui/ports/display.h"

namespace {

constexpr int kSmallestSize = 4;
constexpr int kLargestSize = 10000;  // keeps sizes from damaged files clear of overflow
constexpr int kStyleLetterSize = 12;
constexpr size_t kMostDeviceFonts = 253;

struct FontCacheEntry {
  FontKey key;
  std::map<int, platform::Font> byScale;
};

struct FontCache {
  std::deque<FontCacheEntry> entries;
  std::map<FontKey, FontId> byKey;
  // Has one pair for each font held in a byScale, so its length is the number of device fonts.
  std::deque<std::pair<FontId, int>> made;  // font and scale, the oldest first
};

FontCache& Cache() {
  // Never destroyed, since the platform's fonts must not be touched once the program is ending.
  static FontCache& cache = *new FontCache;
  // Seeds the default font before any other key can come in, which gives it index 0, the value of
  // kDefaultFont.
  if (cache.entries.empty()) {
    const FontKey key{StandardFamily(FamilySlot::Default), kStyleLetterSize};
    cache.entries.push_back({key});
    cache.byKey[key] = kDefaultFont;
  }
  return cache;
}

FontId Checked(FontId font) {
  return font >= 0 && font < int(Cache().entries.size()) ? font : kDefaultFont;
}

FamilySlot SlotOfStyleLetter(char letter) {
  switch (letter) {
    case 'c':
    case 'f': return FamilySlot::Fixed;
    case 'd': return FamilySlot::Default;
    case 'h': return FamilySlot::Sans;
    case 'p': return FamilySlot::System;
    case 's': return FamilySlot::Symbol;
    case 'v': return FamilySlot::Variable;
    default: return FamilySlot::Serif;
  }
}

platform::Font CreateFontForKey(const FontKey& key, int scale) {
  // Rounds up: a product just one above a multiple of kPointScale already takes a further pixel.
  const int pixelHeight = (key.size * scale + kPointScale - 1) / kPointScale;
  return platform::Font(
      {FamilyRecordOrDefault(key.family).face, pixelHeight, key.bold, key.italic, key.underline});
}

}  // namespace

void InitFontCache() { EnsureFontForScale(kDefaultFont, gDisplayMetrics.physScale); }

void ReleaseDeviceFonts() {
  for (FontCacheEntry& entry : Cache().entries) entry.byScale.clear();
  Cache().made.clear();
}

FontId FindOrAddFontEntry(const FontKey& key) {
  FontCache& cache = Cache();
  // The size before the push is the index that the new entry will have. A key seen before keeps
  // its index and adds nothing.
  const auto [place, isNew] = cache.byKey.try_emplace(key, FontId(cache.entries.size()));
  if (isNew) cache.entries.push_back({key});
  return place->second;
}

FontId FindFontForSpec(const FontSpec& spec) {
  return FindOrAddFontEntry({FontFamilyForName(spec.face),
                             std::clamp(spec.size, kSmallestSize, kLargestSize), spec.bold,
                             spec.italic, spec.underline});
}

FontId FontIndexForStyleLetter(char letter) {
  return FindOrAddFontEntry({StandardFamily(SlotOfStyleLetter(letter)), kStyleLetterSize});
}

FontKey FontKeyOf(FontId font) { return Cache().entries[Checked(font)].key; }

FontSpec GetFontSpec(FontId font) {
  const FontKey key = FontKeyOf(font);
  return {FamilyRecordOrDefault(key.family).face, key.size, key.bold, key.italic, key.underline};
}

const platform::Font& EnsureFontForScale(FontId font, int scale) {
  font = Checked(font);
  // Resolved before the lookup, so that 0 and the screen's own scale share one device font.
  if (scale == 0) scale = gDisplayMetrics.physScale;
  FontCache& cache = Cache();
  FontCacheEntry& entry = cache.entries[font];
  if (const auto found = entry.byScale.find(scale); found != entry.byScale.end())
    return found->second;

  // The oldest by making goes, however recently it was used, and references to it die with it.
  if (cache.made.size() == kMostDeviceFonts) {
    const auto [oldest, itsScale] = cache.made.front();
    cache.entries[oldest].byScale.erase(itsScale);
    cache.made.pop_front();
  }
  cache.made.emplace_back(font, scale);
  return entry.byScale.emplace(scale, CreateFontForKey(entry.key, scale)).first->second;
}

FontMetrics FontMetricsForSize(FontId font, int scale) {
  const int em = PointsToUnits(FontKeyOf(font).size, scale);
  const int height = em + em / 8;
  const int descent = (height + 2) / 4;
  return {.height = height,
          .ascent = height - descent,
          .descent = descent,
          .lineHeight = height + (height + 2) / 8,
          .halfHeight = height / 2,
          .gap = descent};
}

FontMetrics FontMetricsInto(FontId font, int scale) {
  const platform::FontMetrics& m = EnsureFontForScale(font, scale).metrics();
  return {.height = m.height(),
          .ascent = m.ascent,
          .descent = m.descent,
          .lineHeight = m.height() + m.externalLeading,
          .halfHeight = m.height() / 2,
          .gap = (m.height() + 2) / 4};
}

BoxRect TextExtentBox(std::string_view text, FontId font, int scale) {
  const platform::Font& device = EnsureFontForScale(font, scale);
  const platform::FontMetrics& m = device.metrics();
  // (3 * ascent - descent) / 4 is the ascent less a quarter of the height: 12 and 4 give 8.
  return {.top = -m.externalLeading,
          .right = device.width(text),
          .bottom = m.height(),
          .ascent = (3 * m.ascent - m.descent) / 4,
          .descent = m.ascent};
}

BoxRect GlyphOutlineBox(std::string_view text, FontId font, int scale) {
  const platform::Font& device = EnsureFontForScale(font, scale);
  // Ink tops are negative above the base line. Starting from 0 keeps the base line inside the box,
  // even for a text without descenders.
  int above = 0;
  int below = 0;
  for (const char character : text) {
    const platform::Rect ink = device.glyphBox(character);
    above = std::max(above, -ink.top);
    below = std::max(below, ink.bottom);
  }

  const int em = PointsToUnits(FontKeyOf(font).size, scale);
  BoxRect box{.right = device.width(text),
              .bottom = above + below,
              .ascent = above - (em + 2) / 4,
              .descent = above};
  if (text.empty()) return box;

  box.left = std::min(0, device.glyphBox(text.front()).left);
  const platform::Rect last = device.glyphBox(text.back());
  // Ink from -1 to 9 on an advance of 8 has an excess of 2; with the left of -1 the box grows by
  // 1.
  const int excess = last.width() - device.width(text.substr(text.size() - 1));
  if (excess > 0) box.right += excess + std::min(0, last.left);
  return box;
}

int CaretIndexAtX(std::string_view text, FontId font, int x) {
  int before = 0;
  for (int index = 0; index < int(text.size()); ++index) {
    const int after = TextWidthToPosition(text, font, index + 1);
    // Splits each character at its middle: from 10 to 17, an x of 13 stays before it and 14 goes
    // past.
    if (x < after - (after - before) / 2) return index;
    before = after;
  }
  return int(text.size());
}

int TextWidthToPosition(std::string_view text, FontId font, int position) {
  // A negative position counts as 0, and substr stops at the end of the text.
  return EnsureFontForScale(font, gDisplayMetrics.physScale)
      .width(text.substr(0, std::max(0, position)));
}
