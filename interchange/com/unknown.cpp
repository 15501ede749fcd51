#include "interchange/com/unknown.h"

#include <algorithm>

#include "interchange/com/bytes.h"
#include "platform/text_encoding.h"

namespace {

std::optional<char> ByteOf(char16_t character) {
  for (int byte = 0; byte <= UINT8_MAX; ++byte)
    if (platform::UnicodeOf(uint8_t(byte)) == character) return char(byte);
  return std::nullopt;
}

}  // namespace

std::string GuidBytes(const GUID& guid) {
  return LowFirst(guid.data1) + LowFirst(guid.data2) + LowFirst(guid.data3) +
         std::string(guid.data4.begin(), guid.data4.end());
}

std::optional<GUID> GuidFromBytes(std::string_view bytes) {
  if (bytes.size() < kGuidSize) return std::nullopt;
  GUID guid{TakeLowFirst<uint32_t>(bytes), TakeLowFirst<uint16_t>(bytes),
            TakeLowFirst<uint16_t>(bytes)};
  std::copy_n(bytes.begin(), guid.data4.size(), guid.data4.begin());
  return guid;
}

bool CopyAnsiToWide(std::span<char16_t> wide, std::string_view text) {
  std::ranges::transform(text.substr(0, wide.size()), wide.begin(), platform::UnicodeOf);
  if (text.size() >= wide.size()) return false;
  wide[text.size()] = 0;
  return true;
}

bool WideToMultiByteCopy(std::span<char> text, std::u16string_view wide) {
  if (wide.size() >= text.size()) return false;
  for (size_t i = 0; i < wide.size(); ++i) {
    const std::optional<char> byte = ByteOf(wide[i]);
    if (!byte) return false;
    text[i] = *byte;
  }
  text[wide.size()] = 0;
  return true;
}
