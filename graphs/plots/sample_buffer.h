// The points that a plot keeps between drawings: a row of them along one parameter, or a grid over
// two. Notebooks may store both, so the layouts stay. Each class only looks at a plot's handle, and
// what it hands out is good until the number of points changes.
#pragma once

#include <cstdint>
#include <span>

#include "engine/terms/payload.h"
#include "graphs/plot_point.h"

// A position counts this many steps across the parameter's range.
inline constexpr int kLastPosition = 65535;

struct SampleRecord {
  std::uint16_t position = 0;
  PlotPoint point;
};
static_assert(sizeof(SampleRecord) == 18);

enum class SampleState : std::uint8_t { General = 0, Straight = 1, Unsampled = 255 };

class SampleBuffer {
 public:
  // An empty slot gets a buffer.
  explicit SampleBuffer(Handle& slot);

  SampleState& state() const { return header().state; }
  int count() const { return header().count; }
  std::span<SampleRecord> records() const;
  PlotPoint& point(int index) const { return records()[index].point; }

  void assign(std::span<const SampleRecord> records);
  // So many points that are not computed, about evenly spread; the state is Unsampled.
  void reset(int count);
  // Keeps the ends and every other point between them, unless the curve is straight.
  void halve();

 private:
  struct Header {
    SampleState state;
    std::int32_t count;
  };
  Header& header() const { return HandleBody<Header>(handle_); }
  void resize(std::size_t count);

  Handle handle_;
};

// Null is ignored.
void InvalidateSampleBuffer(Handle buffer);
// A lower resolution keeps points that are computed; a higher one adds its own when it draws.
void FitSampleBufferToGraph(Handle buffer, int direction);

// Of a surface or contour plot. The rows follow the first parameter.
class SurfaceGrid {
 public:
  // A plot without a grid gets one for its graph's resolution.
  explicit SurfaceGrid(Term plot);

  int rows() const { return header().rows; }
  int columns() const { return header().columns; }
  std::span<PlotPoint> points() const;
  int indexOf(int row, int column) const { return row * columns() + column; }
  PlotPoint& point(int row, int column) const { return points()[indexOf(row, column)]; }

  // Contour level k has the value base + k step.
  double& levelBase() const { return header().levelBase; }
  double& levelStep() const { return header().levelStep; }

 private:
  friend void ResizeSurfaceGrid(Term plot, int direction);
  struct Header {
    std::int32_t rows, columns;
    double levelBase, levelStep;
  };
  SurfaceGrid(int rows, int columns);
  Header& header() const { return HandleBody<Header>(handle_); }

  Handle handle_;
};

void ClearSurfaceGrid(Term plot);
// Halves or doubles the resolution. The points that stay keep their places, but not their colours.
void ResizeSurfaceGrid(Term plot, int direction);
