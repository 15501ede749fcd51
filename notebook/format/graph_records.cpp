/*
 * Turns the settings of a graph or plot into a flat list of numbers and builds a node from such a
 * list again. The numbers carry no names, so a writer and its reader must keep the same order.
 * Reading goes through one AttributeReader, which raises when the numbers run out, and the node
 * builders raise when some are left over. Trailing numbers that a record may lack are read only if
 * they are there.
 */
#include "notebook/format/graph_records.h"

#include <algorithm>
#include <cmath>

#include "notebook/format/record_text.h"
#include "notebook/plot_settings.h"

namespace {

// These values are the ones in the record, and kBitsOfFlags maps them to the bits in memory.
// OneWay is not in that table because it is kept in the graph's Mode button and not in the state
// bits.
enum GraphFlag { ShowDetails = 1, Animated = 2, OneWay = 4, Running = 8 };
constexpr std::pair<GraphFlag, int> kBitsOfFlags[] = {{ShowDetails, GraphBit::ShowDetails},
                                                      {Animated, GraphBit::Animated},
                                                      {Running, kAnimationRunningBit}};

constexpr int kLeastFrameSide = 16;
constexpr int kGreatestFrameSide = 8000;
constexpr int kGreatestResolution = 12;
constexpr int kGreatestColour = 0xFFFFFF;
constexpr int kGreatestCode = 0xFFFF;
constexpr double kViewDecimals = 1e5;

class AttributeReader {
 public:
  explicit AttributeReader(std::span<const double> attributes) : rest_(attributes) {}

  bool atEnd() const { return rest_.empty(); }
  double real() {
    if (atEnd()) RaiseDamaged();
    return std::exchange(rest_, rest_.subspan(1)).front();
  }
  // NaN fails the comparison and becomes `least`. The minimum is taken as a double, so the
  // conversion to int cannot overflow: within(0, 16) gives 0 for -3 and 16 for 1e20.
  int within(int least, int greatest) {
    const double value = real();
    return value >= least ? int(std::min<double>(value, greatest)) : least;
  }
  int code() { return within(-1, kGreatestCode); }

 private:
  std::span<const double> rest_;
};

void ReadFrame(Term graph, AttributeReader& in) {
  const int top = in.within(0, kLeastFrameSide);
  const int left = in.within(0, kLeastFrameSide);
  // The far edges are limited relative to the near ones, which keeps each side between 16 and
  // 8000: with a top of 10, a bottom of 5 becomes 26.
  const int bottom = in.within(top + kLeastFrameSide, top + kGreatestFrameSide);
  const int right = in.within(left + kLeastFrameSide, left + kGreatestFrameSide);
  GraphFrame(graph) = {left, top, right, bottom};
}

// What cannot be a rotation leaves the default view.
void ReadView(Term graph, AttributeReader& in) {
  constexpr double kGreatestElement = 2;
  ViewMatrix view;
  bool usable = true;
  // The loop goes on after a bad element, so that the attribute after the matrix is still read
  // from its own place. NaN fails the comparison as well.
  for (float& element : view) {
    const double value = in.real();
    usable &= std::abs(value) <= kGreatestElement;
    element = usable ? float(value) : 0;
  }
  if (usable) ViewMatrixOf(graph) = view;
}

}  // namespace

std::vector<double> GraphAttributes(Term graph) {
  using enum GraphButton;
  std::vector<double> values;
  const auto add = [&](std::initializer_list<int> more) {
    values.insert(values.end(), more.begin(), more.end());
  };
  const auto valueOf = [&](GraphButton button) { return GraphButtonValue(graph, button); };
  const GraphState state = StateOfGraph(graph);
  int flags = valueOf(Mode) == kAnimateOneWay ? OneWay : 0;
  for (const auto& [flag, bit] : kBitsOfFlags)
    if (state.bits & bit) flags |= flag;

  const BoxRect& frame = GraphFrame(graph);
  add({frame.top, frame.left, frame.bottom, frame.right, flags});
  if (Is(graph, Kind::Graph2D)) {
    add({valueOf(Aspect), state.resolution, valueOf(Cropping), valueOf(Speed)});
    return values;
  }
  // Five decimals are kept, so 0.70710677 is written as 0.70711.
  for (const float element : ViewMatrixOf(graph))
    values.push_back(std::round(element * kViewDecimals) / kViewDecimals);
  constexpr int kAtRest = 0;
  add({valueOf(Aspect), valueOf(Perspective), valueOf(Cropping), state.resolution, valueOf(Speed),
       kAtRest});
  return values;
}

OwnedTerm GraphOfAttributes(Kind kind, std::span<const double> attributes) {
  using enum GraphButton;
  OwnedTerm graph(NewDefaultGraphNode(kind));
  AttributeReader in(attributes);
  const auto readButton = [&](GraphButton button) {
    SetGraphButtonValue(graph, button, in.code());
  };
  ReadFrame(graph, in);
  const int flags = in.within(0, kGreatestCode);
  for (const auto& [flag, bit] : kBitsOfFlags)
    if (flags & flag) StateOfGraph(graph).bits |= bit;
  SetGraphButtonValue(graph, Mode, flags & OneWay ? kAnimateOneWay : kAnimateInCycle);

  const bool is3D = kind == Kind::Graph3D;
  if (is3D) ReadView(graph, in);
  readButton(Aspect);
  if (is3D) {
    readButton(Perspective);
    readButton(Cropping);
  }
  // The resolution comes before the cropping in 2D and after it in 3D, as GraphAttributes writes
  // them. What follows it may be missing.
  StateOfGraph(graph).resolution = in.within(0, kGreatestResolution);
  if (!is3D && !in.atEnd()) readButton(Cropping);
  if (!in.atEnd()) readButton(Speed);
  if (is3D && !in.atEnd()) in.real();  // a graph opens at rest, however it was spinning
  if (!in.atEnd()) RaiseDamaged();
  return graph;
}

std::vector<double> PlotAttributes(Term plot) {
  const PlotFields& fields = FieldsOfPlot(KindOf(plot));
  const PlotSettings& settings = SettingsOfPlot(plot);
  std::vector<double> values(settings.buttonCodes.begin(),
                             settings.buttonCodes.begin() + fields.buttons.size());
  values.insert(values.end(), settings.colours.begin(), settings.colours.begin() + fields.colours);
  return values;
}

OwnedTerm PlotOfAttributes(Kind kind, std::span<const double> attributes) {
  const PlotFields& fields = FieldsOfPlot(kind);
  OwnedTerm plot(NewDefaultPlotNode(kind));
  AttributeReader in(attributes);
  // A file that is older than a button has no attribute for it; the colours come last.
  const int written = static_cast<int>(std::ssize(attributes)) - fields.colours;
  // With 4 buttons and 3 colours, 5 attributes give 2 codes and then the 3 colours, and the last
  // two buttons keep their defaults. With fewer attributes than colours `written` is negative and
  // no button is read.
  const int buttons = std::min(static_cast<int>(std::ssize(fields.buttons)), written);
  for (int i = 0; i < buttons; ++i) SetPlotButtonCode(plot, i, in.code());
  for (int i = 0; i < fields.colours && !in.atEnd(); ++i)
    SettingsOfPlot(plot).colours[i] = in.within(0, kGreatestColour);
  // Attributes beyond the known buttons and colours are still unread here.
  if (!in.atEnd()) RaiseDamaged();
  return plot;
}
