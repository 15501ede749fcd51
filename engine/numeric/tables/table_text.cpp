#include "engine/numeric/tables/table_text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "engine/numeric/tables/table.h"
#include "engine/terms/host.h"
#include "engine/terms/numbers.h"
#include "engine/terms/owned.h"
#include "portable/runtime/error.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/poll.h"

namespace {

constexpr size_t kLongestToken = 103;
constexpr size_t kLongestDetail = 13;
constexpr double kEvenSpacing = 0.001;

std::string TextOf(double x) { return FormatRealText(x, RealDigits::Full, ExponentStyle::LetterE); }

// Takes a text apart. What follows a letter belongs to its word: "No." and "T1" hold no token. As
// the sign of infinity is a degree sign in other programs, neither does "°C", and "20°" is 20.
class Tokens {
 public:
  // Whether the character ends a token, which is then in `last`.
  bool endsWith(char c) {
    const bool isLetter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
    const bool isExponent = (c == 'e' || c == 'E') && !open_.empty();
    const bool isInfinity = c == kInfinitySign && open_.find_first_not_of("+-") == open_.npos;
    const bool isPart =
        isExponent || isInfinity || IsDigit(c) || c == '.' || c == '-' || c == '+' || c == '?';
    if (isPart && !inWord_) {
      if (open_.size() < kLongestToken) open_ += c;
      return false;
    }
    if (isLetter && open_.ends_with(kInfinitySign)) open_.clear();
    inWord_ = (isLetter && open_.empty()) || (inWord_ && isPart);
    if (open_.empty()) return false;
    last = std::exchange(open_, {});
    return true;
  }

  std::string last;

 private:
  std::string open_;
  bool inWord_ = false;
};

// The first line tells whether a column of domain points stands before the values.
class TableReader {
 public:
  TableReader(Term table, std::optional<int> limit)
      : table_(table), limit_(limit), valueColumns_(IsComplexTable(table) ? 2 : 1) {}

  void read(oIStream& in) {
    while (TableOf(table_).count != limit_) {
      const int c = in.readChar();
      if (tokens_.endsWith(c == oIStream::kEnd ? '\n' : static_cast<char>(c))) takeToken();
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

  void takeToken() {
    const double value = ValueOfNumberText(tokens_.last);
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
    columns_ = static_cast<int>(firstLine_.size());
    if (columns_ == 0) return;
    if (columns_ < valueColumns_ && limit_) oRaiseError(Message::DamagedNotebook);
    for (int column = 0; column < columns_; ++column) file(firstLine_[column], column);
  }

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
    const std::string& token = tokens_.last;
    const bool isLong = token.size() > kLongestDetail;
    oRaiseError(Message::TableDataRagged,
                '"' + (isLong ? token.substr(0, kLongestDetail - 2) + "..." : token + '"'));
  }

  bool isEvenlySpaced() const {
    double smallest = gPosInfinity;
    double largest = gNegInfinity;
    for (size_t i = 1; i < points_.size(); ++i) {
      const double step = points_[i] - points_[i - 1];
      if (std::isnan(step)) return false;
      smallest = std::min(smallest, step);
      largest = std::max(largest, step);
    }
    return std::abs((largest - smallest) / smallest) < kEvenSpacing;
  }

  void setDomain() {
    const bool even = isEvenlySpaced();
    TableOf(table_).start = even ? points_.front() : 1;
    TableOf(table_).step = even ? (points_.back() - points_.front()) / (points_.size() - 1) : 1;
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
  Tokens tokens_;
};

using Cells = std::vector<std::string_view>;

// What stands between the tabs of each line, or between its commas when the text has no tabs.
void ForEachRow(std::string_view text, const std::function<void(const Cells&)>& visit) {
  const char separator = text.find('\t') != text.npos ? '\t' : ',';
  for (Cells cells; !text.empty(); cells.clear()) {
    std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    for (std::size_t at = 0, end = 0; end != line.npos; at = end + 1) {
      end = line.find(separator, at);
      cells.push_back(line.substr(at, end - at));
    }
    visit(cells);
    oPollUserBreak();
  }
}

bool IsEmptyCell(std::string_view cell) { return cell.find_first_not_of(' ') == cell.npos; }

Term ReadIntoNewTable(Term table, std::string_view text) {
  OwnedTerm owned(table);
  oIMemoryStream in(text);
  ReadTableValues(table, in);
  return owned.release();
}

}  // namespace

bool HoldsNumber(std::string_view text) {
  Tokens tokens;
  const auto endsNumber = [&](char c) {
    return tokens.endsWith(c) && !std::isnan(ValueOfNumberText(tokens.last));
  };
  return std::ranges::any_of(text, endsNumber) || endsNumber('\n');
}

void WriteTableValuesText(Term table, oOStream& out) {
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
  SelectTableCell(table, TableCell::None);
  SetTableCount(table, 0, false);
  TableReader(table, limit).read(in);
}

std::string WithEmptyCells(std::string_view text) {
  // Without the line ends around it. A last cell may be empty too.
  std::string_view grid = text.substr(0, text.find_last_not_of(" \r\n") + 1);
  grid.remove_prefix(std::min(grid.find_first_not_of("\r\n"), grid.size()));
  std::vector<bool> isUsed;  // for each column
  bool isGrid = true;
  ForEachRow(grid, [&](const Cells& cells) {
    if (isUsed.empty()) isUsed.resize(cells.size());
    isGrid &= cells.size() == isUsed.size();
    for (std::size_t i = 0; i < cells.size() && isGrid; ++i)
      isUsed[i] = isUsed[i] || !IsEmptyCell(cells[i]);
  });
  if (!isGrid) return std::string(text);

  std::string filled;
  bool isHeading = true;  // with the empty cells that part it from the numbers
  ForEachRow(grid, [&](const Cells& cells) {
    isHeading = isHeading && std::ranges::none_of(cells, HoldsNumber);
    for (std::size_t i = 0; i < cells.size(); ++i)
      if (isUsed[i]) (filled += IsEmptyCell(cells[i]) && !isHeading ? "?" : cells[i]) += '\t';
    filled += '\n';
  });
  return filled;
}

Term NewTableFromText(std::string_view text) {
  try {
    return ReadIntoNewTable(NewRealTable(0, 1, 0), text);
  } catch (const oError& error) {
    if (error.id != Message::TableDataIsComplex) throw;
    ClearErrorDetail();
  }
  return ReadIntoNewTable(NewComplexTable(0, 1, 0), text);
}
