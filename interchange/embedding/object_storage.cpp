/*
 * Packs a notebook into the forms in which OLE passes an embedded object, and converts lengths
 * between pixels and hundredths of a millimetre. RenderObjectData() chooses by format:
 * FillStorage() writes class, user type, text and scale into a storage in memory, while
 * ObjectDescriptor() lays out one flat block. DisplayScale::bytes() and DisplayScale::read() must
 * agree on the order of the factors, x before y. The conversions depend on gDisplayMetrics, which
 * must be set before they are called.
 */
#include "interchange/embedding/object_storage.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "interchange/com/bytes.h"
#include "portable/ui/ports/display.h"

namespace {

constexpr float kGreatestStoredFactor = 100;
constexpr double kLongestSide = 1 << 24;
constexpr uint32_t kRecomposeOnResize = 1;

// The product is formed in double, so it cannot overflow an int, and is rounded to the nearest
// unit before clamping. At 96 dots and 2540 units to the inch, 10 pixels give 264.58, so 265, and
// 265 units give 10 pixels again. `from` must not be zero.
int Rescaled(int length, int from, int to) {
  return int(std::clamp<long long>(std::llround(double(length) * to / from), INT32_MIN, INT32_MAX));
}

float Factor(int content, int shown) {
  return content > 0 && shown > 0 ? float(shown) / float(content) : 1;
}

// Widening letter by letter is right for ASCII only. The closing zero is part of the length, which
// the offsets in ObjectDescriptor() rely on.
std::string WideBytes(std::string_view ascii) {
  std::string bytes;
  for (const char letter : ascii) bytes += LowFirst(char16_t(letter));
  return bytes + LowFirst(u'\0');
}

// Its size, the fixed fields, the offsets of the two names, and those names.
std::string ObjectDescriptor(const ObjectRendering& object) {
  const std::string fields = GuidBytes(kNotebookClass) + LowFirst<uint32_t>(DVASPECT_CONTENT) +
                             LowFirst(object.extent.width) + LowFirst(object.extent.height) +
                             LowFirst(PixelsToHimetric(object.position.x)) +
                             LowFirst(PixelsToHimetric(object.position.y)) +
                             LowFirst(kRecomposeOnResize);
  const std::string type = WideBytes(kFullUserType);
  const std::string source = WideBytes(kShortUserType);
  // Offsets count from the start of the block, so the size and the two offsets, 12 bytes, are
  // added to the 40 bytes of fields: the type is at 52. Its 23 letters and zero take 48 bytes,
  // which puts the source at 100.
  const uint32_t typeAt = fields.size() + 3 * sizeof(uint32_t);
  const uint32_t sourceAt = typeAt + type.size();
  const uint32_t size = sourceAt + source.size();
  return LowFirst(size) + fields + LowFirst(typeAt) + LowFirst(sourceAt) + type + source;
}

HRESULT FillStorage(IStorage& storage, const ObjectRendering& object) {
  HRESULT result = WriteClassStg(storage, kNotebookClass);
  if (Succeeded(result)) result = WriteFmtUserTypeStg(storage, cfExpression, kFullUserType);
  if (Succeeded(result)) result = WriteNewStream(storage, kContentsStream, object.contents);
  if (Succeeded(result)) result = WriteNewStream(storage, kParamsStream, object.scale.bytes());
  return result;
}

}  // namespace

DisplayScale DisplayScale::between(platform::Size content, platform::Size shown) {
  return {Factor(content.width, shown.width), Factor(content.height, shown.height)};
}

platform::Size DisplayScale::applyTo(platform::Size content) const {
  const auto scaled = [](int side, float factor) {
    // The limit keeps the conversion to int defined for huge products. The fraction is cut off: 5
    // times 1.5 gives 7.
    return int(std::min<double>(float(side) * factor, kLongestSide));
  };
  return {scaled(content.width, x), scaled(content.height, y)};
}

std::string DisplayScale::bytes() const {
  return LowFirst(std::bit_cast<uint32_t>(x)) + LowFirst(std::bit_cast<uint32_t>(y));
}

void DisplayScale::read(std::string_view bytes) {
  for (float* factor : {&x, &y}) {
    if (bytes.size() < sizeof(float)) return;
    // The bounds are tested so that NaN, which fails every comparison, also ends as 1. Values from
    // 0.01 to 100 pass.
    const float stored = std::bit_cast<float>(TakeLowFirst<uint32_t>(bytes));
    *factor = stored >= 1 / kGreatestStoredFactor && stored <= kGreatestStoredFactor ? stored : 1;
  }
}

int PixelsToHimetric(int pixels) {
  return Rescaled(pixels, gDisplayMetrics.logDpi, platform::kHimetricInInch);
}

int HimetricToPixels(int himetric) {
  return Rescaled(himetric, platform::kHimetricInInch, gDisplayMetrics.logDpi);
}

HRESULT RenderObjectData(CLIPFORMAT format, STGMEDIUM* medium, const ObjectRendering& object) {
  if (!medium) return STG_E_INVALIDPOINTER;
  switch (format) {
    case cfEmbeddedObject:
    case cfEmbedSource: {
      const Counted<IStorage> storage = NewStorageInMemory();
      const HRESULT result = FillStorage(*storage, object);
      // The medium is assigned only once the storage is complete, so a failure leaves the caller's
      // medium as it was.
      if (Succeeded(result)) *medium = StorageMedium(storage);
      return result;
    }
    case cfObjectDescriptor: *medium = GlobalMedium(ObjectDescriptor(object)); return S_OK;
    case cfLinkSourceDescriptor: return S_OK;
    default: return DV_E_FORMATETC;
  }
}
