/*
 * Rewrites numbers that have decimal commas or signs between thousands with a plain decimal point,
 * as far as the text itself shows which is meant. WithDecimalPoints cuts the text into runs of
 * digits and looks for a thousands sign that is beyond doubt. Without one, it judges either values
 * between tabs or semicolons, or lines with a lone comma; with one, it judges the commas of the
 * whole text. Runs are views into the given text, which must outlive them, and what stands between
 * them is copied as it is.
 */
#include "engine/numeric/tables/decimal_signs.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "engine/terms/numbers.h"

namespace {

constexpr std::string_view kDigits = "0123456789";

bool Contains(std::string_view text, char c) { return text.find(c) != text.npos; }
bool HasOnlyDigits(std::string_view text) { return text.find_first_not_of(kDigits) == text.npos; }
bool IsMixed(std::string_view number) { return Contains(number, ',') && Contains(number, '.'); }

// "1,234,567.5" has commas between its thousands, "1.234,5" a point.
bool HasThousands(std::string_view number, char sign) {
  // With ',' as the sign, "1,234,567.5" is cut to "1,234,567", and the sign is due at 1 and 5,
  // before three digits each. "1,2345" fails at 5, where a digit stands.
  const std::size_t end = std::min(number.find(sign == ',' ? '.' : ','), number.size());
  const std::string_view whole = number.substr(0, end);
  const std::size_t first = whole.find(sign);
  // Without a sign, find gives npos, which is over 3 as well.
  if (first > 3 || whole[0] == '0') return false;
  for (std::size_t at = first; at < whole.size(); at += 4) {
    const std::string_view group = whole.substr(at + 1, 3);
    if (whole[at] != sign || group.size() < 3 || !HasOnlyDigits(group)) return false;
  }
  return HasOnlyDigits(number.substr(std::min(end + 1, number.size())));
}

// Digits with the commas and points between them.
struct Run {
  std::string_view text;
  char before, after;
  bool isNumber;  // and no part of a date, a time or a word

  bool isQuoted() const { return before == '"' && after == '"'; }
  bool touchesComma() const { return before == ',' || after == ','; }
};

std::vector<Run> RunsIn(std::string_view text) {
  const auto at = [text](std::size_t i) { return i < text.size() ? text[i] : '\n'; };
  const auto isInside = [](char c) {
    return IsDigit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || Contains(".,:/_", c);
  };
  std::vector<Run> runs;
  for (std::size_t begin = 0, end; (begin = text.find_first_of(kDigits, begin)) != text.npos;
       begin = end) {
    end = std::min(text.find_first_not_of("0123456789,.", begin), text.size());
    // Signs at the end are no part of the run: "1,234," gives "1,234" with a comma after it.
    end = text.find_last_of(kDigits, end - 1) + 1;
    // At the start of the text, begin - 1 wraps round to a huge index, for which at gives a line
    // break. So does begin - 2 below.
    const char before = at(begin - 1), after = at(end);
    const bool isSigned = before == '-' || before == '+';
    // A plus or minus is looked past to what stands before it: the 3 of "2-3" and the exponent of
    // "1.5e-3" are no numbers.
    const bool isNumber = !isInside(isSigned ? at(begin - 2) : before) && !Contains(":/_-", after);
    runs.push_back({text.substr(begin, end - begin), before, after, isNumber});
  }
  return runs;
}

// The sign between thousands, if there are numbers that are written with one. Where commas can part
// numbers, only a point besides the comma tells.
std::optional<char> ThousandsSign(const std::vector<Run>& runs, bool canCommasPart) {
  for (const Run& run : runs)
    for (const char sign : {',', '.'}) {
      // "1,234.5" is clear anywhere, "1,234,567" only where commas cannot part numbers, as it
      // could be three of them.
      const bool isClear =
          IsMixed(run.text) || (!canCommasPart && std::ranges::count(run.text, sign) > 1);
      if (run.isNumber && isClear && HasThousands(run.text, sign)) return sign;
    }
  return {};
}

std::string AsOneNumber(std::string_view number, char thousands) {
  if (IsMixed(number)) thousands = HasThousands(number, ',') ? ',' : '.';
  std::string plain(number);
  if (HasThousands(number, thousands)) std::erase(plain, thousands);
  // One comma that is left is decimal: "1.234,5" has become "1234,5" by now and turns into
  // "1234.5".
  if (std::ranges::count(plain, ',') == 1 && !Contains(plain, '.'))
    std::ranges::replace(plain, ',', '.');
  return plain;
}

// Whether what stands before the commas counts evenly, as a column of domain points does.
bool CountsEvenly(const std::vector<Run>& runs) {
  constexpr std::size_t kTooManyForChance = 5;
  std::vector<double> points;
  for (const Run& run : runs)
    if (Contains(run.text, ','))
      points.push_back(ParseNumeralText(run.text.substr(0, run.text.find(','))));
  // The size is tested first, since points[1] need not exist. A step of zero is no counting,
  // however long the column.
  if (points.size() < kTooManyForChance || points[1] == points[0]) return false;
  for (std::size_t i = 2; i < points.size(); ++i)
    if (points[i] - points[i - 1] != points[1] - points[0]) return false;
  return true;
}

enum class Commas { PartNumbers, AreInNumbers, Unclear };

Commas MeaningOfCommas(std::string_view text, const std::vector<Run>& runs, char thousands) {
  for (std::size_t at = 0; (at = text.find(',', at + 1)) < text.size() - 1;) {
    const char before = text[at - 1], after = text[at + 1];
    const bool isTight = !Contains(" \r\n", before) && !Contains(" \r\n", after);
    // As in "1,-2" or a comma next to a quote: only between two digits could it belong to one
    // number.
    if (isTight && !(IsDigit(before) && IsDigit(after))) return Commas::PartNumbers;
  }
  bool areInNumbers = false;
  for (const Run& run : runs) {
    if (run.isQuoted()) continue;
    const std::size_t comma = run.text.find(',');
    if (comma == run.text.npos) {
      if (run.touchesComma()) return Commas::PartNumbers;
      // A number away from commas speaks against commas as separators, but a later run can still
      // overrule it.
      areInNumbers |= run.isNumber;
      continue;
    }
    const bool isDecimal = thousands == '.' && HasOnlyDigits(run.text.substr(0, comma)) &&
                           HasOnlyDigits(run.text.substr(comma + 1));
    // One run that cannot be a single number decides for the whole text: with ',' between
    // thousands, "1,5" must be two.
    if (!run.isNumber || !(isDecimal || HasThousands(run.text, thousands)))
      return Commas::PartNumbers;
    // No number begins like the 050 of 1,050.
    const std::string_view behind = run.text.substr(comma + 1);
    areInNumbers |= behind.size() > 1 && behind[0] == '0' && IsDigit(behind[1]);
  }
  if (areInNumbers) return Commas::AreInNumbers;
  return thousands == ',' && CountsEvenly(runs) ? Commas::PartNumbers : Commas::Unclear;
}

// Lines that hold nothing but "1,5".
enum class LoneCommas { None, AreDecimal, Unclear };

LoneCommas MeaningOfLoneCommas(std::string_view text, const std::vector<Run>& runs) {
  bool isFound = false, tells = false, canMarkThousands = true, isSameBehind = true;
  std::string_view behindFirst;
  const char* end = text.data();
  for (const Run& run : runs) {
    const std::string_view gap(end, run.text.data() - end);
    const bool isAlone = end == text.data() || Contains(gap, '\n');
    if (!isAlone || !run.isNumber || Contains(gap, ',') || Contains(run.text, '.') ||
        std::ranges::count(run.text, ',') > 1)
      return LoneCommas::None;
    end = run.text.data() + run.text.size();
    const std::size_t comma = run.text.find(',');
    // A line without a comma holds one number, so the others are taken to hold one each as well.
    tells |= comma == run.text.npos;
    if (comma == run.text.npos) continue;
    const std::string_view behind = run.text.substr(comma + 1);
    if (!isFound) behindFirst = behind;
    isFound = true;
    isSameBehind &= behind == behindFirst;
    canMarkThousands &= HasThousands(run.text, ',');
    tells |= behind.size() > 1 && behind[0] == '0';
  }
  // A comma after the last run or an evenly counting first part means pairs. Where the digits
  // behind are all the same, as in 1,5 2,5 3,5, the even count is just that of a single column.
  const bool isPair = Contains({end, text.data() + text.size()}, ',') ||
                      (!isSameBehind && CountsEvenly(runs) && !tells);
  // If each comma could stand between thousands, as in "1,234", the text is left as it is.
  if (!isFound || canMarkThousands || isPair) return LoneCommas::None;
  return tells ? LoneCommas::AreDecimal : LoneCommas::Unclear;
}

// For values between tabs or semicolons: there a comma between digits is a decimal one. Three
// digits behind each could be thousands, though, and points may be there already: then nothing is
// changed.
std::string WithoutDecimalCommas(std::string_view given) {
  std::string text(given);
  const auto digitsAt = [&](std::size_t at) {
    return std::ranges::find_if_not(text.begin() + std::min(at, text.size()), text.end(), IsDigit) -
           (text.begin() + std::min(at, text.size()));
  };
  std::vector<std::size_t> commas;
  bool areDecimal = false;
  // Commas are only collected here and replaced after the loop, so the return inside it hands back
  // the text unchanged.
  for (std::size_t at = 0; (at = text.find_first_of(",.", at)) != text.npos; ++at) {
    const bool afterDigit = at > 0 && IsDigit(text[at - 1]);
    const auto digits = digitsAt(at + 1);
    if (!afterDigit && digits == 0) continue;
    const std::size_t end = at + 1 + digits;
    const bool isSingle = end == text.size() || (text[end] != ',' && text[end] != '.');
    if (text[at] == '.' || !afterDigit || digits == 0 || !isSingle) return text;
    commas.push_back(at);
    // Thousands do not begin with a lone 0, so "0,125" is decimal despite its three digits.
    const bool isAfterZero = text[at - 1] == '0' && (at == 1 || !IsDigit(text[at - 2]));
    // One clear case settles every comma: next to "2,5", "1,234" becomes "1.234" too.
    areDecimal |= digits != 3 || isAfterZero;
  }
  for (const std::size_t comma : commas)
    if (areDecimal) text[comma] = '.';
  return text;
}

}  // namespace

std::string WithDecimalPoints(std::string_view text) {
  const bool canCommasPart = text.find_first_of("\t;") == text.npos;
  const std::vector<Run> runs = RunsIn(text);
  const std::optional<char> thousands = ThousandsSign(runs, canCommasPart);
  if (!thousands && !canCommasPart) return WithoutDecimalCommas(text);
  if (!thousands) {
    std::string plain(text);
    if (MeaningOfLoneCommas(text, runs) == LoneCommas::AreDecimal)
      std::ranges::replace(plain, ',', '.');
    return plain;
  }
  const Commas commas =
      canCommasPart ? MeaningOfCommas(text, runs, *thousands) : Commas::AreInNumbers;
  std::string plain;
  const char* end = text.data();
  for (const Run& run : runs) {
    plain.append(end, run.text.data());
    end = run.text.data() + run.text.size();
    // Quotes hold a number together, so it is converted even where other commas part numbers.
    if (run.isNumber && (run.isQuoted() || commas == Commas::AreInNumbers))
      plain += AsOneNumber(run.text, *thousands);
    else if (commas == Commas::Unclear && Contains(run.text, ','))
      plain += '?';
    else
      plain += run.text;
  }
  return plain.append(end, text.data() + text.size());
}

bool MayHaveDecimalCommas(std::string_view text) {
  // ThousandsSign need not be asked: without tabs and semicolons it goes by numbers with both
  // signs, and a point in a run already makes the result None.
  return text.find_first_of("\t;") == text.npos &&
         MeaningOfLoneCommas(text, RunsIn(text)) == LoneCommas::Unclear;
}
