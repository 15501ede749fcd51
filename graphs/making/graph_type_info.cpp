#include "graphs/making/graph_type_info.h"

#include <algorithm>
#include <utility>

namespace {

using Type = GraphType;
using System = CoordinateSystem;
using Plot = FirstPlot;

// \xCF is theta and \xC6 is phi.
// clang-format off
constexpr GraphTypeInfo kGraphTypes[] = {
    {Type::Linear,            "Linear",            System::Plane,       Plot::Curve,    "xyz",       "id"},
    {Type::Semilog,           "Semilog",           System::LogY,        Plot::Curve,    "xyz",       "id"},
    {Type::SemilogX,          "SemilogX",          System::LogX,        Plot::Curve,    "xyz",       "id"},
    {Type::LogLog,            "LogLog",            System::LogLog,      Plot::Curve,    "xyz",       "id"},
    {Type::Polar,             "Polar",             System::Polar,       Plot::Curve,    "r\xCF",     "di"},
    {Type::Complex,           "Complex",           System::Space,       Plot::Surface,  "RIyx",      "iidd"},
    {Type::Density,           "Density",           System::Plane,       Plot::Surface,  "xyD",       "iid"},
    {Type::Contour,           "Contour",           System::Plane,       Plot::Contours, "xyA",       "iid"},
    {Type::ZeroContour,       "ZeroContour",       System::Plane,       Plot::Contours, "xy0",       "iid"},
    {Type::Color,             "Color",             System::Space,       Plot::Surface,  "xyz",       "iid"},
    {Type::Illuminated,       "Illuminated",       System::Space,       Plot::Surface,  "xyz",       "iid"},
    {Type::Spherical,         "Spherical",         System::Spherical,   Plot::Surface,  "r\xCF\xC6", "dii"},
    {Type::Cylindrical,       "Cylindrical",       System::Cylindrical, Plot::Surface,  "r\xCFz",    "dii"},
    {Type::Scatter,           "Scatter",           System::Plane,       Plot::Scatter,  "xyn",       "ddi"},
    {Type::ScatSemilog,       "ScatSemilog",       System::LogY,        Plot::Scatter,  "xyn",       "ddi"},
    {Type::ScatSemilogX,      "ScatSemilogX",      System::LogX,        Plot::Scatter,  "xyn",       "ddi"},
    {Type::ScatLogLog,        "ScatLogLog",        System::LogLog,      Plot::Scatter,  "xyn",       "ddi"},
    {Type::ScatPolar,         "ScatPolar",         System::Polar,       Plot::Scatter,  "r\xCFn",    "ddi"},
    {Type::ScatThreeD,        "ScatThreeD",        System::Space,       Plot::Scatter,  "xyzn",      "dddi"},
    {Type::Parametric,        "Parametric",        System::Plane,       Plot::Curve,    "xytr",      "ddi"},
    {Type::ParametricThreeD,  "ParametricThreeD",  System::Space,       Plot::Curve,    "xyztr",     "dddi"},
    {Type::Implicit,          "Implicit",          System::Plane,       Plot::Contours, "xyz",       "ii"},
    {Type::Field,             "Field",             System::Plane,       Plot::Field,    "xyF",       "iid"},
    {Type::FieldThreeD,       "FieldThreeD",       System::Space,       Plot::Field,    "xyzF",      "iiid"},
    {Type::NoviceGraph,       "NoviceGraph",       System::Plane,       Plot::None,     "xyz",       "id"},
    {Type::ParametricSurface, "ParametricSurface", System::Space,       Plot::Surface,  "xyzuv",     "dddii"},
};
// clang-format on

constexpr std::pair<std::string_view, GraphMode> kModeNames[] = {
    {"NewGraph", GraphMode::NewGraph},     {"AddLine", GraphMode::AddLine},
    {"AddSurface", GraphMode::AddSurface}, {"AddContour", GraphMode::AddContour},
    {"AddScatter", GraphMode::AddScatter}, {"AddAxes", GraphMode::AddAxes},
    {"AddGrids", GraphMode::AddGrids},     {"AddField", GraphMode::AddField},
    {"AddTag", GraphMode::AddTag},         {"AddImplicit", GraphMode::AddImplicit},
};

}  // namespace

bool GraphTypeInfo::hasGrid() const {
  constexpr int kGridBit = 0x80;
  return static_cast<int>(type) & kGridBit;
}

bool GraphTypeInfo::hasSquareFrame() const {
  return type == Type::Field || type == Type::Parametric || type == Type::Polar;
}

bool GraphTypeInfo::offersFreeChoice() const {
  return std::ssize(roles) == coordinateCount() && type != Type::Implicit;
}

const GraphTypeInfo& InfoOfGraphType(GraphType type) {
  const GraphTypeInfo* found = std::ranges::find(kGraphTypes, type, &GraphTypeInfo::type);
  return found == std::end(kGraphTypes) ? kGraphTypes[0] : *found;
}

std::optional<GraphType> GraphTypeNamed(std::string_view name) {
  const GraphTypeInfo* found = std::ranges::find(kGraphTypes, name, &GraphTypeInfo::name);
  return found == std::end(kGraphTypes) ? std::nullopt : std::optional(found->type);
}

std::optional<GraphMode> GraphModeNamed(std::string_view name) {
  for (const auto& [text, mode] : kModeNames)
    if (text == name) return mode;
  return std::nullopt;
}
