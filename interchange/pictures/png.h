// Rows of pixels as PNG files of 8-bit RGB, and back. Failures raise PngError with a detail, and
// Esc interrupts.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

// From the top, four bytes a pixel: 0, red, green, blue.
struct PixelRows {
  platform::Size size;
  std::vector<uint8_t> bytes;
};

struct PngContents {
  PixelRows pixels;
  std::string text;  // the first one under the keyword of WritePng
};

std::string WritePng(const PixelRows& pixels, std::string_view text = {});
PixelRows ReadPngIntoPixels(std::string_view png, platform::Size expected);
PngContents ReadPngWithText(std::string_view png);  // not called yet
