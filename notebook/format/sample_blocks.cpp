#include "notebook/format/sample_blocks.h"

#include <cstring>
#include <optional>
#include <string>

#include "engine/terms/payload.h"
#include "notebook/format/record_text.h"
#include "portable/runtime/error.h"

namespace {

constexpr std::size_t kBytesPerLine = 32;
constexpr int kMostGridLines = 500;

// The size of the samples that begin with these bytes; 0 when they cannot begin so. A row of points
// starts with its state and its count, a grid with its numbers of rows and columns.
std::size_t SizeOfSamples(Term plot, std::string_view bytes) {
  constexpr std::size_t kRowOverhead = 28, kRowPoint = 18;
  constexpr std::size_t kGridOverhead = 24, kGridPoint = 16;
  constexpr int kLongestGridSide = 4097;
  constexpr int kGeneral = 0, kStraight = 1;

  std::int32_t words[2];
  if (bytes.size() < sizeof words) return 0;
  std::memcpy(words, bytes.data(), sizeof words);
  if (Is(plot, Kind::SurfacePlot) || Is(plot, Kind::ContourPlot)) {
    const auto [rows, columns] = words;
    const auto isSide = [&](int side) { return side >= 2 && side <= kLongestGridSide; };
    return isSide(rows) && isSide(columns) ? kGridOverhead + kGridPoint * rows * columns : 0;
  }
  // A row in any other state has not been sampled.
  const bool sampled = bytes[0] == kGeneral || bytes[0] == kStraight;
  return sampled && words[1] >= 2 ? kRowOverhead + kRowPoint * words[1] : 0;
}

void WriteBlock(oOStream& out, Term plot, int index, Handle samples) {
  if (!samples) return;
  const std::string_view bytes(&HandleBody<char>(samples), HandleSize(samples));
  const std::size_t size = SizeOfSamples(plot, bytes);
  if (size == 0) return;
  out.write(kSampleBlockMark).printLine("%d %zu", index, size);
  for (std::size_t at = 0; at < size; at += kBytesPerLine)
    out.writeLine(HexText(bytes.substr(at, std::min(kBytesPerLine, size - at))));
}

// The lines of a grid plot count from 1; every other plot has the one block 0.
Handle* SlotOfBlock(Term plot, int index) {
  if (!Is(plot, Kind::GridPlot)) return index == 0 ? &SampleBufferOf(plot) : nullptr;
  if (index < 1 || index > kMostGridLines) return nullptr;
  EnsureGridLineSlots(plot, index);
  return &GridLines(plot)[index - 1];
}

// `block` is what follows the mark.
void ReadBlock(Term plot, std::string_view block) {
  const std::size_t headEnd = std::min(block.find('\n'), block.size());
  LineScanner head(block.substr(0, headEnd));
  const int index = head.integer();
  const int size = head.integer();
  head.expectEnd();

  std::string hex(block.substr(headEnd));
  std::erase_if(hex, [](char c) { return c == '\n' || c == ' '; });
  const std::optional<std::string> bytes = BytesOfHex(hex);
  if (!bytes || size <= 0 || std::ssize(*bytes) != size ||
      SizeOfSamples(plot, *bytes) != bytes->size())
    return;
  Handle* slot = SlotOfBlock(plot, index);
  if (!slot || *slot) return;
  *slot = NewHandle(bytes->size());
  bytes->copy(&HandleBody<char>(*slot), bytes->size());
}

}  // namespace

void WriteSampleBlocks(oOStream& out, Term plot) {
  if (!Is(plot, Kind::GridPlot)) return WriteBlock(out, plot, 0, SampleBufferOf(plot));
  for (int index = 0; const Handle line : GridLines(plot)) WriteBlock(out, plot, ++index, line);
}

void ReadSampleBlocks(Term plot, std::string_view blocks) {
  while (blocks.starts_with(kSampleBlockMark)) {
    blocks.remove_prefix(kSampleBlockMark.size());
    const std::string_view block = blocks.substr(0, blocks.find(kSampleBlockMark));
    if (oCatchError([&] { ReadBlock(plot, block); }) != Message::None) ClearErrorDetail();
    blocks.remove_prefix(block.size());
  }
}
