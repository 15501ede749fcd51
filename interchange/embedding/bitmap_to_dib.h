// A bitmap as a packed device-independent bitmap whose pixels index a table of colours.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/bitmap.h"

// Uncompressed, with 1, 4 or 8 bits a pixel; each pixel takes the nearest colour of the palette, by
// default the twenty that every display has. None for an empty bitmap or another number of bits.
std::optional<std::string> BitmapToDib(const platform::Bitmap& bitmap, int bits,
                                       std::span<const platform::Rgb> palette = {});

// The entries and the bytes of the table that follows this header.
size_t DibColorCount(std::string_view header);
size_t DibColorTableSize(std::string_view header);
