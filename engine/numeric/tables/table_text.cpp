/*
 * Cuts text into words and values, builds tables or matrices from them, and writes table values
 * back as text. Pieces is the character scanner that all readers share. ReadTableValues sends a
 * stream through TableReader, which holds back the first line to learn the columns and then
 * appends entry by entry. Text from elsewhere can first pass through ReadableCells, which drops a
 * title and evens out the grid with ForEachRow and ContentOf. NewTableFromText tries a real table
 * before a complex one, and NewMatrixFromText declines what fits a table better.
 */
#include "engine/numeric/tables/table_text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>
#include <vector>

#include "engine/numeric/tables/decimal_signs.h"
#include "engine/numeric/tables/table.h"
#include "engine/numeric/value_stack.h"
#include "engine/terms/build.h"
#include "engine/terms/host.h"
#include "engine/terms/numbers.h"
#include "engine/terms/payload.h"
#include "engine/terms/predefined.h"
#include "portable/runtime/error.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/poll.h"

namespace {

// Further characters of a longer token are dropped but still belong to it, so its tail doesn't
// become a second value.
constexpr size_t kLongestToken = 103;
constexpr size_t kLongestDetail = 13;
// Relative to the smallest step: steps of 1 and 1.0005 differ by 0.0005 of it and pass, 1 and
// 1.002 don't.
constexpr double kEvenSpacing = 0.001;

std::string TextOf(double x) { return FormatRealText(x, RealDigits::Full, ExponentStyle::LetterE); }

enum class Piece { None, Word, Value };

// Takes a text apart. What stands without a gap is one piece: "12abc" and "No." are words, "1.2.3"
// and "12:30" values that no number tells. As the sign of infinity is a degree sign in other
// programs, "°C" is a word, too, and "20°" is 20.
class Pieces {
 public:
  // Which piece the character ends. The text of a value is then in `last`.
  Piece endsWith(char c) {
    // Counts only at the start or after signs. Behind a digit it ends the piece instead, which
    // makes "20°" the value 20.
    const bool isInfinity = c == kInfinitySign && open_.find_first_not_of("+-") == open_.npos;
    const bool isPart = isInfinity || IsDigit(c) || IsLetter(c) || Contains(".-+?", c);
    // Characters of kInside may continue a piece but not begin it: "12/5" is one piece, a "/" on
    // its own is none.
    if (isPart || (!open_.empty() && Contains(kInside, c))) {
      if (open_.size() < kLongestToken) open_ += c;
      return Piece::None;
    }
    if (open_.empty()) return Piece::None;
    last = std::exchange(open_, {});
    // "12:" becomes "12". Something always remains, since the first character is never one of
    // kInside.
    last.erase(last.find_last_not_of(kInside) + 1);
    // A letter alone doesn't make a word, as a number may have one in its exponent.
    const bool isWord =
        std::ranges::any_of(last, IsLetter) && NumberStageOf(last) == NumberStage::None;
    return isWord && !IsMissingValue(last) ? Piece::Word : Piece::Value;
  }

  double value() const {
    return NumberStageOf(last) == NumberStage::Whole ? ValueOfNumberText(last) : gQuietNaN;
  }

  // A number that is computed may have fewer digits.
  OwnedTerm term() const {
    // NaN, infinity and numbers too long for a leaf go through NewRealTerm. Others keep their
    // digits, so "1.50" stays as written; the sign is split off, and "-2" becomes the negation of
    // the numeral 2.
    if (!std::isfinite(value()) || last.size() > kMaxLeafText)
      return OwnedTerm(NewRealTerm(value()));
    std::string digits = last.substr(last.find_first_not_of("+-"));
    std::ranges::replace_if(digits, IsLetter, kExponentMark);
    const Term number = NewNumeralTerm(digits);
    return OwnedTerm(last.starts_with('-') ? MakeNegation(number) : number);
  }

  std::string last;

 private:
  static constexpr std::string_view kInside = "_/:'";

  static bool Contains(std::string_view characters, char c) {
    return characters.find(c) != characters.npos;
  }
  // As other programs write it: no heading, even in the first line.
  static bool IsMissingValue(std::string_view word) {
    return word == "NaN" || word == "nan" || word == "N/A" || word == "n/a";
  }
  static bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

  std::string open_;
};

// Gathered over all pieces of a text. A "?" sets hasValue but not hasNumber; beginsWithWord means
// that a word came before the first value.
struct Content {
  bool hasWord = false;
  bool hasValue = false;
  bool hasNumber = false;
  bool beginsWithWord = false;
};

Content ContentOf(std::string_view text) {
  Content content;
  Pieces pieces;
  const auto take = [&](char c) {
    const Piece piece = pieces.endsWith(c);
    content.beginsWithWord |= piece == Piece::Word && !content.hasValue;
    content.hasWord |= piece == Piece::Word;
    content.hasValue |= piece == Piece::Value;
    content.hasNumber |= piece == Piece::Value && !std::isnan(pieces.value());
  };
  std::ranges::for_each(text, take);
  // Closes a piece that reaches to the end of the text; without it "12" would seem to hold
  // nothing.
  take('\n');
  return content;
}

// With fewer than two points the bounds stay infinite and the quotient is NaN, so the answer is
// false. It is also false for points that are all equal, where 0 / 0 is NaN. Falling points pass
// when their steps agree.
bool AreEvenlySpaced(std::span<const double> points) {
  double smallest = gPosInfinity;
  double largest = gNegInfinity;
  for (size_t i = 1; i < points.size(); ++i) {
    const double step = points[i] - points[i - 1];
    if (std::isnan(step)) return false;
    smallest = std::min(smallest, step);
    largest = std::max(largest, step);
  }
  return std::abs((largest - smallest) / smallest) < kEvenSpacing;
}

// The first line tells whether a column of domain points stands before the values.
class TableReader {
 public:
  TableReader(Term table, std::optional<int> limit)
      : table_(table), limit_(limit), valueColumns_(IsComplexTable(table) ? 2 : 1) {}

  void read(oIStream& in) {
    // An absent limit is unequal to any count, so reading then goes on to the end of the stream.
    while (TableOf(table_).count != limit_) {
      const int c = in.readChar();
      // The end of the stream is handed on as a line end, so that a last value without one still
      // counts.
      if (pieces_.endsWith(c == oIStream::kEnd ? '\n' : static_cast<char>(c)) == Piece::Value)
        takeValue();
      if (columns_ == 0 && (c == '\n' || c == oIStream::kEnd)) {
        closeFirstLine();
      } else if (c == '\n' && TableOf(table_).count != limit_) {
        if (std::exchange(column_, 0) != columns_) rejectLine();
      }
      if (c == oIStream::kEnd) break;
      if (c == '\n') oPollUserBreak();
    }
    if (hasDomain()) setDomain();
  }

 private:
  bool hasDomain() const { return columns_ > valueColumns_; }

  void takeValue() {
    const double value = pieces_.value();
    // Values of the first line only collect, because its length decides what column 0 means. A
    // third one in a real table raises TableDataIsComplex, on which NewTableFromText starts again
    // with a complex table.
    if (columns_ == 0) {
      firstLine_.push_back(value);
      if (std::ssize(firstLine_) > valueColumns_ + 1)
        oRaiseError(IsComplexTable(table_) ? Message::TableDataTooWide
                                           : Message::TableDataIsComplex);
    } else {
      if (column_ > valueColumns_) rejectLine();
      file(value, column_++);
    }
  }

  // Empty lines at the start are passed over.
  void closeFirstLine() {
    // Two columns are a domain point and a value in a real table, but the two parts of an entry in
    // a complex one. With a limit, a complex table must have both parts.
    columns_ = static_cast<int>(firstLine_.size());
    if (columns_ == 0) return;
    if (columns_ < valueColumns_ && limit_) oRaiseError(Message::DamagedNotebook);
    for (int column = 0; column < columns_; ++column) file(firstLine_[column], column);
  }

  // Routes a value by its column. The real part waits in realPart_ until the imaginary part
  // completes the entry; in a complex table with a single column, each value is an entry by
  // itself.
  void file(double value, int column) {
    if (column == 0 && hasDomain()) {
      points_.push_back(value);
    } else if (!IsComplexTable(table_) || columns_ == 1) {
      AppendRealValue(table_, value);
    } else if (realPart_) {
      AppendComplexValue(table_, {*realPart_, value});
      realPart_.reset();
    } else {
      realPart_ = value;
    }
  }

  [[noreturn]] void rejectLine() const {
    if (limit_) oRaiseError(Message::DamagedNotebook);
    const std::string& token = pieces_.last;
    // A token of more than 13 characters shows its first 11, then "..." in place of the closing
    // quote.
    const bool isLong = token.size() > kLongestDetail;
    oRaiseError(Message::TableDataRagged,
                '"' + (isLong ? token.substr(0, kLongestDetail - 2) + "..." : token + '"'));
  }

  // From 0.1 to 0.3 it is 0.1, and not 0.09999999999999999.
  double stepOfPoints() const {
    // AreEvenlySpaced has refused fewer than two points, so the divisor is at least 1.
    const double step = (points_.back() - points_.front()) / (points_.size() - 1);
    return ParseNumeralText(FormatRealText(step, RealDigits::Editing));
  }

  void setDomain() {
    // Uneven points don't discard the values: only start and step fall back to 1, with a notice. A
    // single point counts as uneven.
    const bool even = AreEvenlySpaced(points_);
    TableOf(table_).start = even ? points_.front() : 1;
    TableOf(table_).step = even ? stepOfPoints() : 1;
    if (!even) gEngineHost.showInformation(Message::TableDataUneven);
  }

  Term table_;
  std::optional<int> limit_;
  int valueColumns_;
  int columns_ = 0;  // until the first line is closed
  int column_ = 0;
  std::vector<double> firstLine_;
  std::vector<double> points_;
  std::optional<double> realPart_;
  Pieces pieces_;
};

using Cells = std::vector<std::string_view>;

// What stands between the tabs of each line; without any, between its semicolons or else commas.
void ForEachRow(std::string_view text, const std::function<void(const Cells&)>& visit) {
  // Chosen once for the whole text: a single tab anywhere leaves semicolons and commas inside the
  // cells.
  const char separator = text.find('\t') != text.npos  ? '\t'
                         : text.find(';') != text.npos ? ';'
                                                       : ',';
  for (Cells cells; !text.empty(); cells.clear()) {
    std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    // A separator at the end of a line gives one more, empty cell, and an empty line gives one
    // empty cell. So no row is without cells, and the views all point into the given text;
    // WithoutTitle relies on both.
    for (std::size_t at = 0, end = 0; end != line.npos; at = end + 1) {
      end = line.find(separator, at);
      cells.push_back(line.substr(at, end - at));
    }
    visit(cells);
    oPollUserBreak();
  }
}

bool HoldsWord(std::string_view cell) { return ContentOf(cell).hasWord; }
bool HoldsValue(std::string_view cell) { return ContentOf(cell).hasValue; }

// "Temp 2024" above nothing but numbers is a heading, and no value.
std::string_view WithoutTitle(std::string_view text) {
  const char* end = nullptr;
  bool isTitle = false, isAlone = true;
  ForEachRow(text, [&](const Cells& cells) {
    // Rows without a number don't matter. The first row with one is the candidate, and any word in
    // a later row with numbers rules it out. "Temp 2024" above 1 and 2 is cut off up to its line
    // end; with no numbers below, it stays.
    if (std::ranges::none_of(cells, HoldsNumber)) return;
    if (end) {
      isAlone = false;
      isTitle = isTitle && std::ranges::none_of(cells, HoldsWord);
      return;
    }
    end = cells.back().data() + cells.back().size();
    isTitle = std::ranges::all_of(cells, [](std::string_view cell) {
      const Content content = ContentOf(cell);
      return content.beginsWithWord || !content.hasValue;
    });
  });
  return isTitle && !isAlone ? text.substr(end - text.data()) : text;
}

Term ReadIntoNewTable(Term table, std::string_view text) {
  // Frees the table if reading raises an error.
  OwnedTerm owned(table);
  oIMemoryStream in(text);
  ReadTableValues(table, in);
  return owned.release();
}

}  // namespace

bool HoldsNumber(std::string_view text) { return ContentOf(text).hasNumber; }

void WriteTableValuesText(Term table, oOStream& out) {
  // Start and step are not written. The two columns of a complex table are read back as the parts
  // of its entries, not as a domain.
  for (int i = 0; i < TableOf(table).count; ++i) {
    const Complex entry = TableEntry(table, i);
    out.writeLine(IsComplexTable(table) ? TextOf(entry.re) + '\t' + TextOf(entry.im)
                                        : TextOf(entry.re));
    oPollUserBreak();
  }
}

void SaveTableValues(Term table, const std::string& path) {
  oOFileStream file(path, false);
  WriteTableValuesText(table, file);
  file.close();
}

void ReadTableValues(Term table, oIStream& in, std::optional<int> limit) {
  // Commits a pending edit while its cell still exists. Emptying the table afterwards lets the
  // limit count only what is read.
  SelectTableCell(table, TableCell::None);
  SetTableCount(table, 0, false);
  TableReader(table, limit).read(in);
}

std::string ReadableCells(std::string_view given) {
  const std::string text = WithDecimalPoints(WithoutTitle(given));
  // Without a heading and the line ends around it. A last cell may be empty too.
  std::string_view grid = text;
  grid = grid.substr(0, grid.find_last_not_of(" \r\n") + 1);
  // Drops leading lines without a value. When no line end is left, the minimum takes the whole
  // rest and the grid becomes empty.
  while (!grid.empty() && !HoldsValue(grid.substr(0, grid.find('\n'))))
    grid.remove_prefix(std::min(grid.find('\n'), grid.size() - 1) + 1);
  std::vector<bool> isUsed;  // for each column
  bool isGrid = true;
  ForEachRow(grid, [&](const Cells& cells) {
    // The first row sets the width. If another row differs, gaps can't be assigned to columns, and
    // the text is returned unfilled.
    if (isUsed.empty()) isUsed.resize(cells.size());
    isGrid &= cells.size() == isUsed.size();
    for (std::size_t i = 0; i < cells.size() && isGrid; ++i)
      isUsed[i] = isUsed[i] || HoldsValue(cells[i]);
  });
  if (!isGrid) return std::string(grid) + '\n';

  std::string filled;
  // From the rows "1, empty, 2" and "3, empty, empty" the middle column goes and the last gap is
  // filled, which leaves "1, 2" and "3, ?".
  ForEachRow(grid, [&](const Cells& cells) {
    for (std::size_t i = 0; i < cells.size(); ++i)
      if (isUsed[i]) (filled += HoldsValue(cells[i]) ? cells[i] : "?") += '\t';
    filled += '\n';
  });
  return filled;
}

OwnedTerm NewMatrixFromText(std::string_view cells, bool mayBeTable) {
  constexpr std::size_t kMostTableColumns = 3;
  std::vector<OwnedTerm> elements;
  std::vector<double> points;
  std::size_t columns = 0, column = 0;
  Pieces pieces;
  // Rows are checked only at a line end, so the last one needs it too, as ReadableCells provides.
  // Words are skipped.
  for (const char c : cells) {
    if (pieces.endsWith(c) == Piece::Value) {
      if (column++ == 0) points.push_back(pieces.value());
      elements.push_back(pieces.term());
    }
    if (c != '\n') continue;
    // There is one point per row, so this is the first row, which sets the width. A row without
    // values leads to null.
    if (points.size() == 1) columns = column;
    if (std::exchange(column, 0) != columns || columns == 0) return {};
    if (std::max(columns, points.size()) <= kMaxMatrixSide) continue;
    if (!mayBeTable) oRaiseError(Message::CellsExceedMatrix);
    return {};
  }
  // Three columns whose rows begin with 1, 2, 3 pass for a domain with complex values. A single
  // row "1 2" doesn't, as one point has no spacing.
  const bool isTable = columns < 2 || (columns <= kMostTableColumns && AreEvenlySpaced(points));
  if (columns == 0 || (mayBeTable && isTable)) return {};
  OwnedTerm matrix(NewMatrixTerm(int(points.size()), int(columns)));
  for (int place = 0; OwnedTerm & element : elements) SetChild(matrix, place++, element.release());
  return matrix;
}

Term NewTableFromText(std::string_view text) {
  try {
    return ReadIntoNewTable(NewRealTable(0, 1, 0), text);
  } catch (const oError& error) {
    // Only this error means a wrong kind of table; the half-filled one is already freed. The
    // second attempt reads from the start and takes "1 2 3" as the point 1 with the entry 2+3i.
    if (error.id != Message::TableDataIsComplex) throw;
    ClearErrorDetail();
  }
  return ReadIntoNewTable(NewComplexTable(0, 1, 0), text);
}
