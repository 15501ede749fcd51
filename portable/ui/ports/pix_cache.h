// Keeps the pixels of objects that are slow to draw, keyed by the object's address.
#pragma once

#include <cstddef>
#include <memory>

#include "portable/ui/ports/pixmap.h"

// The pixmaps that were used longest ago leave when all together pass this many bytes.
inline constexpr size_t kPixCacheBudget = size_t{64} << 20;

int PixCacheFind(const void* key);  // the slot, or -1
oPixMap* PixCacheLookup(const void* key);
void PixCacheStore(const void* key, std::unique_ptr<oPixMap> pixMap);
std::unique_ptr<oPixMap> PixCacheTake(const void* key);
void ClearPixCacheEntry(const void* key);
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

  const void* key = nullptr;
  oGraphPort* target = nullptr;
  BoxPoint corner{};
  std::unique_ptr<oPixMap> pixMap;
};

// `corner` is the top left corner of the term that holds the object: the cached pixels follow it.
// Pages, PostScript and ports that are not at the screen's scale are drawn on directly.
CachedDrawing BeginCachedDrawing(const void* key, oGraphPort& port, const BoxRect& box,
                                 const BoxRect& clipBox, BoxPoint corner, PixelKind kind);
void EndCachedDrawing(CachedDrawing& drawing);
