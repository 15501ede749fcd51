/*
 * Stores a plot's points in one handle: a header followed directly by the records or grid points.
 * The handle stays in the plot's slot, and the classes here are views that create it when the slot
 * is empty but do not free it on their own destruction. A new or reset buffer is Unsampled and
 * holds at least the points asked for, while a change of resolution thins the points or moves them
 * to a new grid.
 */
#include "graphs/plots/sample_buffer.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "graphs/graph_node.h"
#include "portable/runtime/error.h"

namespace {

constexpr std::size_t kSpareBytes = 20;
// Memory is promised more freely than it is there, so a greater demand would end the program.
constexpr std::size_t kMostRecords = 1 << 22;

// Some points stand a little off the even spacing, lest all fall on one phase of a periodic curve.
int InitialPosition(int index, int count) {
  // This also avoids dividing by zero below.
  if (count < 2) return 0;
  // The product passes the range of a 32-bit int for large indices, hence the wider type.
  const int even = static_cast<int>(std::int64_t{index} * kLastPosition / (count - 1));
  // The ends stay exact. With five points the spacing is 16383 and the shift 2047, so the
  // positions are 0, 18430, 32767, 51198 and 65535.
  const bool moves = index > 0 && index < count - 1 && (index % 3 == 1 || index == count - 2);
  const int jitter = std::max(1, kLastPosition / (count - 1) / 8);
  return !moves ? even : index % 2 == 1 ? even + jitter : even - jitter;
}

}  // namespace

SampleBuffer::SampleBuffer(Handle& slot) : handle_(slot) {
  if (slot) return;
  // The slot must get the handle too, or the plot would not keep the buffer.
  handle_ = slot = NewHandle(sizeof(Header));
  reset(1);
}

std::span<SampleRecord> SampleBuffer::records() const {
  return {reinterpret_cast<SampleRecord*>(&header() + 1), static_cast<std::size_t>(count())};
}

void SampleBuffer::resize(std::size_t count) {
  if (count > kMostRecords) oRaiseError(Message::AllocationTooLarge);
  EnsureHandleSize(handle_, sizeof(Header) + count * sizeof(SampleRecord) + kSpareBytes);
  header().count = static_cast<int>(count);
}

// The records must not come from this buffer, whose memory may move as it is resized. The state is
// left alone.
void SampleBuffer::assign(std::span<const SampleRecord> newRecords) {
  resize(newRecords.size());
  std::ranges::copy(newRecords, records().begin());
}

void SampleBuffer::reset(int count) {
  resize(count);
  state() = SampleState::Unsampled;
  for (int index = 0; SampleRecord & record : records())
    record = {static_cast<std::uint16_t>(InitialPosition(index++, count))};
}

void SampleBuffer::halve() {
  if (state() == SampleState::Straight) return;
  // Collected apart, because assign writes over the records. Nine points leave six: 0, 1, 3, 5, 7
  // and 8.
  std::vector<SampleRecord> kept;
  for (int i = 0; i < count(); ++i)
    if (i == 0 || i % 2 == 1 || i == count() - 1) kept.push_back(records()[i]);
  assign(kept);
}

void InvalidateSampleBuffer(Handle buffer) {
  // Without the check, a null handle would get a new buffer in this local copy, and it would be
  // lost.
  if (buffer) SampleBuffer(buffer).reset(1);
}

void FitSampleBufferToGraph(Handle buffer, int direction) {
  if (buffer && direction < 0) SampleBuffer(buffer).halve();
}

SurfaceGrid::SurfaceGrid(int rows, int columns)
    : handle_(NewHandle(sizeof(Header) + sizeof(PlotPoint) * rows * columns)) {
  // The header comes first, since points() takes its length from it.
  header() = {rows, columns};
  std::ranges::fill(points(), PlotPoint{});
}

SurfaceGrid::SurfaceGrid(Term plot) : handle_(SampleBufferOf(plot)) {
  if (handle_) return;
  // One more than a power of two, so halving keeps both ends: resolution 4 gives 17.
  const int side = (1 << GetGraphResolution(plot)) + 1;
  handle_ = SampleBufferOf(plot) = SurfaceGrid(side, side).handle_;
}

std::span<PlotPoint> SurfaceGrid::points() const {
  return {reinterpret_cast<PlotPoint*>(&header() + 1),
          static_cast<std::size_t>(rows()) * columns()};
}

void ClearSurfaceGrid(Term plot) {
  if (SampleBufferOf(plot)) std::ranges::fill(SurfaceGrid(plot).points(), PlotPoint{});
}

void ResizeSurfaceGrid(Term plot, int direction) {
  if (!SampleBufferOf(plot)) return;
  const SurfaceGrid old(plot);
  const bool halves = direction < 0;
  // 17 becomes 9 and 9 becomes 17 again.
  const auto resized = [&](int side) { return halves ? side / 2 + 1 : 2 * side - 1; };
  const SurfaceGrid grid(resized(old.rows()), resized(old.columns()));
  // Halving reads every second point, which would pass the end of an even side; such a grid starts
  // blank instead. When doubling, the points between the old ones stay blank.
  if (!halves || (old.rows() % 2 == 1 && old.columns() % 2 == 1)) {
    const SurfaceGrid& coarse = halves ? grid : old;
    const int from = halves ? 2 : 1, to = halves ? 1 : 2;
    for (int i = 0; i < coarse.rows(); ++i) {
      for (int j = 0; j < coarse.columns(); ++j) {
        PlotPoint& point = grid.point(to * i, to * j) = old.point(from * i, from * j);
        point.flags &= ~PointBit::ColourComputed;
      }
    }
  }
  // The old grid is freed only after its points are copied; `old` must not be used after this.
  FreeHandle(std::exchange(SampleBufferOf(plot), grid.handle_));
}
