// A bitmap as a packed device-independent bitmap of any depth, with its table of colours.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/drawing/bitmap.h"

enum class DibCompression : uint32_t { None, Runs8, Runs4 };

// With 1, 4 or 8 bits, each pixel takes the nearest colour of the palette, by default the twenty
// that every display has; with 24 or 32 it keeps its own. 0 bits are as many as the bitmap has.
// None for an empty bitmap, for other bits, and for runs that are made for another number of bits.
std::optional<std::string> BitmapToDib(const platform::Bitmap& bitmap, DibCompression compression,
                                       int bits, std::span<const platform::Rgb> palette = {});

// The entries and the bytes of the table that follows this header.
size_t DibColorCount(std::string_view header);
size_t DibColorTableSize(std::string_view header);
