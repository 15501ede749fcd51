/*
 * Keeps up to 128 pixmaps in a fixed table, found by hashing an object's address and probing five
 * neighbouring slots. A find or a store stamps its entry from one counter, and the lowest stamps
 * go first when the total passes the budget. BeginCachedDrawing copies cached pixels, hands out a
 * new pixmap to draw on, or falls back to the port itself; EndCachedDrawing copies the new pixmap
 * to its target and stores it. Objects are known only by address, so an entry must be cleared
 * before another object can take that address.
 */
#include "portable/ui/ports/pix_cache.h"

#include <array>
#include <utility>

#include "portable/ui/ports/printing.h"

namespace {

constexpr int kSlots = 128;
constexpr int kProbes = 5;

struct Entry {
  uint64_t stamp = 0;  // of its last use; 0 while the slot is free
  PixKey key = nullptr;
  std::unique_ptr<oPixMap> pixMap;
};

std::array<Entry, kSlots>& Entries() {
  // Never destroyed, since the platform's bitmaps must not be touched once the program is ending.
  static auto& entries = *new std::array<Entry, kSlots>;
  return entries;
}

uint64_t gUseCount = 0;

// The picture number takes no part, so all pictures of one object share the same five slots.
// Address 4096 gives 1024, then 1024 + 8 = 1032, and its probes are slots 8 to 12.
int ProbedSlot(const PixKey& key, int probe) {
  const uintptr_t address = reinterpret_cast<uintptr_t>(key.object);
  const uintptr_t mixed = address / 4 + (address >> 16);
  return int((mixed + (mixed >> 7) + probe) % kSlots);
}

size_t BytesOf(const Entry& entry) {
  if (!entry.pixMap) return 0;
  const size_t ratio = entry.pixMap->bitmap().ratio();
  return ratio * ratio * entry.pixMap->width * entry.pixMap->height * oPixMap::kPixelBytes;
}

// The newest pixmap stays even when it alone is too large.
void KeepWithinBudget(const Entry& newest) {
  while (PixCacheBytes() > kPixCacheBudget) {
    Entry* oldest = nullptr;
    for (Entry& entry : Entries())
      if (entry.pixMap && &entry != &newest && (!oldest || entry.stamp < oldest->stamp))
        oldest = &entry;
    // Nothing but the newest is left to drop, and the loop would not end by itself.
    if (!oldest) return;
    *oldest = {};
  }
}

bool Covers(const BoxRect& outer, const BoxRect& inner) {
  return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
         inner.bottom <= outer.bottom;
}

}  // namespace

int PixCacheFind(const PixKey& key) {
  for (int probe = 0; probe < kProbes; ++probe) {
    const int slot = ProbedSlot(key, probe);
    Entry& entry = Entries()[slot];
    // A free slot does not end the search, since clearing can leave a gap before the key's entry.
    if (!entry.pixMap || entry.key != key) continue;
    if (entry.pixMap->isEmpty()) {
      entry = {};
      break;
    }
    entry.stamp = ++gUseCount;
    return slot;
  }
  return -1;
}

oPixMap* PixCacheLookup(const PixKey& key) {
  const int slot = PixCacheFind(key);
  return slot < 0 ? nullptr : Entries()[slot].pixMap.get();
}

void PixCacheStore(const PixKey& key, std::unique_ptr<oPixMap> pixMap) {
  // First of all, or a free slot that is probed earlier would leave the old pixels to be found
  // later.
  ClearPixCacheEntry(key);
  Entry* chosen = &Entries()[ProbedSlot(key, 0)];
  for (int probe = 1; probe < kProbes; ++probe) {
    Entry& entry = Entries()[ProbedSlot(key, probe)];
    // A free slot has stamp 0 and so wins over a used one.
    if (entry.stamp < chosen->stamp) chosen = &entry;
  }
  *chosen = {++gUseCount, key, std::move(pixMap)};
  KeepWithinBudget(*chosen);
}

std::unique_ptr<oPixMap> PixCacheTake(const PixKey& key) {
  const int slot = PixCacheFind(key);
  return slot < 0 ? nullptr : std::exchange(Entries()[slot], {}).pixMap;
}

void ClearPixCacheEntry(const PixKey& key) { PixCacheTake(key); }

void PixCacheClearAll() { Entries() = {}; }

size_t PixCacheBytes() {
  size_t bytes = 0;
  for (const Entry& entry : Entries()) bytes += BytesOf(entry);
  return bytes;
}

CachedDrawing BeginCachedDrawing(const PixKey& key, oGraphPort& port, const BoxRect& box,
                                 const BoxRect& clipBox, BoxPoint corner, PixelKind kind) {
  if (gPrinting || port.postScript || port.scale != gDisplayMetrics.physScale)
    return {&port, clipBox};

  BoxRect visible;
  if (const oPixMap* cached = PixCacheLookup(key)) {
    // Cached bounds are relative to the corner: pixels kept at left 30 land at 280 when the corner
    // is at 250.
    BoxRect place = cached->bounds;
    OffsetBoxRect(place, corner.x, corner.y);
    IntersectBoxRect(box, clipBox, visible);
    if (Covers(place, visible)) {
      port.drawPixMapAt(place.left, place.top, *cached);
      return {};
    }
  }

  // Cut to the port's bounds and not to clipBox, so that the stored pixels can also serve a later,
  // wider clip.
  if (!IntersectBoxRect(box, port.bounds, visible)) return {&port, clipBox};
  CachedDrawing drawing{nullptr, visible, key, &port, corner, NewPixMap(visible, port.scale, kind)};
  drawing.port = drawing.pixMap.get();
  drawing.port->setColors(&port.foreground, &port.background);
  drawing.port->eraseRect(visible);
  return drawing;
}

void EndCachedDrawing(CachedDrawing& drawing) {
  if (!drawing.pixMap) return;
  const BoxRect place = drawing.pixMap->bounds;
  drawing.target->drawPixMapAt(place.left, place.top, *drawing.pixMap);
  // The bounds become relative to the corner, which BeginCachedDrawing adds back.
  drawing.pixMap->relocate(place.left - drawing.corner.x, place.top - drawing.corner.y);
  drawing.port = nullptr;
  PixCacheStore(drawing.key, std::move(drawing.pixMap));
}
