// The form in which a container keeps a notebook, and in which it is told what it is being offered.
#pragma once

#include <optional>
#include <string_view>

#include "interchange/com/data_object.h"
#include "platform/types.h"

inline constexpr GUID kNotebookClass{
    0x7E31A9C4, 0x2D58, 0x4B0F, {0x8E, 0x67, 0xC5, 0xD9, 0x10, 0x4A, 0x3B, 0x82}};
inline constexpr char kFullUserType[] = "Quorvane Forge Notebook";
inline constexpr char kShortUserType[] = "QVK Notebook";

inline constexpr char kContentsStream[] = "Contents";  // the notebook's text and a zero byte
inline constexpr char kParamsStream[] = "Params";      // the DisplayScale

// How much larger than the notebook is the place that the container gives it.
struct DisplayScale {
  float x = 1;
  float y = 1;

  // A side without length has the factor 1.
  static DisplayScale between(platform::Size content, platform::Size shown);
  platform::Size applyTo(platform::Size content) const;

  std::string bytes() const;
  // Factors that are missing stay as they are, and absurd ones become 1.
  void read(std::string_view bytes);
};

int PixelsToHimetric(int pixels);
int HimetricToPixels(int himetric);

struct ObjectRendering {
  std::string_view contents;
  DisplayScale scale;
  platform::Point position;  // in pixels
  platform::Size extent;     // in hundredths of a millimetre
};

// A storage for "Embedded Object" and "Embed Source", a block for "Object Descriptor", and nothing
// at all for "Link Source Descriptor".
HRESULT RenderObjectData(CLIPFORMAT format, STGMEDIUM* medium, const ObjectRendering& object);
