// The installed font families, and one of their fonts at one size.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

namespace platform {

enum class Charset : uint8_t { Ansi = 0, Symbol = 2 };

struct Family {
  std::string face;
  Charset charset = Charset::Ansi;
  bool isAlias = false;  // a name that notebooks use, served by a face of another name
  bool hasLetters = true;
};

// With the aliases Arial, Helvetica, Times New Roman, Courier New, Symbol and Glyfon.
const std::vector<Family>& Families();

struct FontRequest {
  std::string face;
  int pixelHeight = 0;  // of the em
  bool bold = false;
  bool italic = false;
  bool underline = false;

  friend auto operator<=>(const FontRequest&, const FontRequest&) = default;
};

struct FontMetrics {
  int ascent = 0;
  int descent = 0;
  int externalLeading = 0;

  int height() const { return ascent + descent; }
};

// Characters are measured once, when the font is made. Their advances are the designer's, neither
// hinted nor kerned, so a text keeps its proportions at every size and on every device.
class Font {
 public:
  // A face that is not installed is replaced by the nearest one.
  explicit Font(const FontRequest& request);
  Font(Font&&) noexcept;
  Font& operator=(Font&&) noexcept;
  ~Font();

  const FontRequest& request() const;
  Charset charset() const;
  const FontMetrics& metrics() const;

  int width(std::string_view text) const;
  // The ink of one character, from the start of its baseline (so `top` is mostly negative).
  Rect glyphBox(uint8_t character) const;

  // The bytes of one table of the font's file, such as "name"; empty when there is none.
  std::string fileTable(std::string_view tag) const;
  // False when the family has no face of this style, so that it is imitated.
  bool hasOwnStyle() const;

  struct Impl;
  const Impl& impl() const { return *impl_; }  // for this layer only

 private:
  std::unique_ptr<Impl> impl_;
};

}  // namespace platform
