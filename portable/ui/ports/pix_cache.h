// Keeps the pixels of objects that are slow to draw.
#pragma once

#include <cstddef>
#include <memory>

#include "portable/ui/ports/pixmap.h"

// The pixmaps that were used longest ago leave when all together pass this many bytes.
inline constexpr size_t kPixCacheBudget = size_t{64} << 20;

// An object, by its address, and the number of its picture when it has several.
struct PixKey {
  PixKey(const void* object, int picture = 0) : object(object), picture(picture) {}
  bool operator==(const PixKey&) const = default;

  const void* object;
  int picture;
};

int PixCacheFind(const PixKey& key);  // the slot, or -1
oPixMap* PixCacheLookup(const PixKey& key);
void PixCacheStore(const PixKey& key, std::unique_ptr<oPixMap> pixMap);
std::unique_ptr<oPixMap> PixCacheTake(const PixKey& key);
void ClearPixCacheEntry(const PixKey& key);
void PixCacheClearAll();
size_t PixCacheBytes();

// One drawing through the cache:
//
//   CachedDrawing drawing = BeginCachedDrawing(key, port, box, clipBox, corner, kind);
//   if (drawing) { ...draw on *drawing.port, within drawing.clipBox... }
//   EndCachedDrawing(drawing);
//
// When an error passes, the half-drawn pixmap is simply dropped.
struct CachedDrawing {
  explicit operator bool() const { return port != nullptr; }

  oGraphPort* port = nullptr;  // null when the cached pixels have been drawn already
  BoxRect clipBox{};

  PixKey key = nullptr;
  oGraphPort* target = nullptr;
  BoxPoint corner{};
  std::unique_ptr<oPixMap> pixMap;
};

// `corner` is the top left corner of the term that holds the object: the cached pixels follow it.
// Pages, PostScript and ports that are not at the screen's scale are drawn on directly.
// Neither of the two is called yet.
CachedDrawing BeginCachedDrawing(const PixKey& key, oGraphPort& port, const BoxRect& box,
                                 const BoxRect& clipBox, BoxPoint corner, PixelKind kind);
void EndCachedDrawing(CachedDrawing& drawing);
