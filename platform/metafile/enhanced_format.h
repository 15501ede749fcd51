// The published layout of enhanced metafiles. A record is its type, its length in bytes and its
// fields, all of four bytes.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform::emf {

enum class Type : uint32_t {
  Header = 1,
  Curves = 2,
  Polygon = 3,
  Polyline = 4,
  CurvesTo = 5,
  PolylineTo = 6,
  Polylines = 7,
  Polygons = 8,
  SetWindowExtent = 9,
  SetWindowOrigin = 10,
  SetViewportExtent = 11,
  SetViewportOrigin = 12,
  End = 14,
  SetPixel = 15,
  SetMapMode = 17,
  SetBackgroundMode = 18,
  SetFillMode = 19,
  SetRop = 20,
  SetTextAlign = 22,
  SetTextColor = 24,
  SetBackgroundColor = 25,
  MoveTo = 27,
  IntersectClip = 30,
  SaveState = 33,
  RestoreState = 34,
  SetWorld = 35,
  ModifyWorld = 36,
  SelectObject = 37,
  CreatePen = 38,
  CreateBrush = 39,
  DeleteObject = 40,
  Ellipse = 42,
  Rectangle = 43,
  RoundRectangle = 44,
  Arc = 45,
  Chord = 46,
  Pie = 47,
  LineTo = 54,
  BeginPath = 59,
  EndPath = 60,
  CloseFigure = 61,
  FillPath = 62,
  StrokeAndFillPath = 63,
  StrokePath = 64,
  ClipToPath = 67,
  AbortPath = 68,
  Comment = 70,
  ClipToRegion = 75,
  CopyBlit = 76,
  StretchBlit = 77,
  StretchDib = 81,
  CreateFont = 82,
  Text = 83,
  WideText = 84,
  // With points of two bytes, in the order of Curves to Polygons.
  ShortCurves = 85,
  ShortPolygon = 86,
  ShortPolyline = 87,
  ShortPolygons = 91,
  CreateDibBrush = 94,
  CreateExtendedPen = 95,
};

inline constexpr size_t kField = 4;
inline constexpr size_t kRecordHeadBytes = 2 * kField;
inline constexpr size_t kRectBytes = 4 * kField;
inline constexpr uint32_t kSignature = 0x464D4520;
inline constexpr int kHundredthsInMillimetre = 100;

}  // namespace platform::emf
