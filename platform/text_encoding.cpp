/*
 * Converts between Unicode and the program's text, which has one byte a character: Windows-1252,
 * or a symbol encoding with its own table. Towards Unicode a byte is looked up. The other way,
 * UTF-8 is composed into code points, split into rows of raised, lowered and ordinary characters,
 * and written byte by byte; what has no byte is spelled out or becomes a question mark. A raised
 * or lowered row is announced by a single ^ or _ in front.
 */
#include "platform/text_encoding.h"

#include <QList>
#include <QString>
#include <algorithm>

namespace platform {
namespace {

constexpr int kFirstPrintable = 0x20;
constexpr int kFirstNonAscii = 0x80;
constexpr int kFirstHigh = 0xA0;
constexpr int kByteValues = 256;

// The bytes from 0x80, where Windows-1252 differs from Latin-1. Its five gaps stand for themselves.
constexpr std::u16string_view kWindowsRow = u"€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ";
static_assert(kWindowsRow.size() == kFirstHigh - kFirstNonAscii);

// The symbol encoding from 0x20 and from 0xA0, sixteen bytes a line.
constexpr char16_t kSymbolLow[] =
    u" !∀#∃%&∋()∗+,−./"
    u"0123456789:;<=>?"
    u"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟ"
    u"ΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    u"‾αβχδεϕγηιφκλμνο"
    u"πθρστυϖωξψζ{|}∼";
constexpr char16_t kSymbolHigh[] =
    u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓"
    u"°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
    u"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉"
    u"∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    u"◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪"
    u"\0⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭";
// The size includes the closing zero of the literal, which stands for byte 0x7F. In the upper
// table it stands for 0xFF in the same way.
static_assert(std::size(kSymbolLow) == kFirstNonAscii - kFirstPrintable);
static_assert(std::size(kSymbolHigh) == kByteValues - kFirstHigh);

// Hyphens, a minus sign and the slashes of fractions.
constexpr std::u16string_view kLookAlikes = u"\u2010\u2011\u2012\u2212\u2044\u2215";
constexpr std::string_view kPlainSigns = "----//";
static_assert(kLookAlikes.size() == kPlainSigns.size());

// 0 when there is none.
char ByteOf(char32_t code) {
  // Bytes here equal their code points. Code 0 also gives 0, so a caller that must keep it has to
  // test for it.
  if (code < kFirstNonAscii || (code >= kFirstHigh && code < kByteValues)) return char(code);
  // The search below compares 16-bit units, and a larger code would be cut to fit: U+120AC would
  // be taken for U+20AC, the euro sign.
  if (QChar::requiresSurrogates(code)) return 0;
  if (const size_t place = kWindowsRow.find(code); place != kWindowsRow.npos)
    return char(kFirstNonAscii + place);
  // Comes last, so a character with a byte of its own keeps it. U+2212 is found at place 3 and
  // gives a hyphen.
  const size_t place = kLookAlikes.find(code);
  return place == kLookAlikes.npos ? 0 : kPlainSigns[place];
}

// 0 for what is neither raised nor lowered. The letters of 1ª and 2º are what they are.
char ScriptMarkOf(char32_t code) {
  const bool isLetter = QChar::category(code) == QChar::Letter_Other;
  // A sign that stands for several characters is left out as well: ™ is a raised TM, but it has
  // its own byte.
  if (isLetter || QChar::decomposition(code).size() != 1) return 0;
  const QChar::Decomposition tag = QChar::decompositionTag(code);
  return tag == QChar::Super ? '^' : tag == QChar::Sub ? '_' : 0;
}

// Expects a code that ScriptMarkOf() has marked, which guarantees a decomposition of one
// character. A raised minus yields U+2212 and from there the plain hyphen.
char32_t OnTheLine(char32_t code) {
  const char32_t plain = QChar::decomposition(code)[0].unicode();
  return plain == U'−' ? U'-' : plain;
}

// A ligature becomes its letters, and an accented letter the bare one.
std::string PlainFormOf(char32_t code) {
  if (QChar::category(code) == QChar::Other_Format) return {};  // shows nothing
  std::string plain;
  const QString parts = QString::fromUcs4(&code, 1).normalized(QString::NormalizationForm_KD);
  for (const uint part : parts.toUcs4()) {
    // Only letters lose their marks: ő becomes o. The ligature ﬁ has no marks and gives both
    // letters, and ⅓ gives 1/3, its fraction slash being a look-alike.
    if (QChar::isLetter(code) && QChar::isMark(part)) continue;
    const char byte = ByteOf(part);
    // One part without a byte turns the whole character into a single question mark, not a
    // mixture.
    if (!byte) return "?";
    plain += byte;
  }
  return plain;
}

// 2⅓ will be 2 1/3, not 21/3.
std::u32string WithFractionsApart(std::u32string_view text) {
  std::u32string apart;
  for (const char32_t code : text) {
    // ½ has a byte and stays one character, so 2½ needs no space.
    const bool isSpelled = QChar::decompositionTag(code) == QChar::Fraction && !ByteOf(code);
    if (isSpelled && !apart.empty() && QChar::isDigit(apart.back())) apart += U' ';
    apart += code;
  }
  return apart;
}

}  // namespace

char16_t UnicodeOf(uint8_t byte) {
  return byte >= kFirstNonAscii && byte < kFirstHigh ? kWindowsRow[byte - kFirstNonAscii] : byte;
}

// Returns 0 where the encoding has no character: below 0x20, from 0x80 to 0x9F, and for 0x7F, 0xF0
// and 0xFF.
char16_t UnicodeOfSymbol(uint8_t byte) {
  if (byte >= kFirstHigh) return kSymbolHigh[byte - kFirstHigh];
  if (byte >= kFirstPrintable && byte < kFirstNonAscii) return kSymbolLow[byte - kFirstPrintable];
  return 0;
}

std::string ToUtf8(std::string_view programText) {
  QString text;
  for (const uint8_t byte : programText) text += QChar(UnicodeOf(byte));
  return text.toStdString();
}

std::string Utf8Of(char32_t code) { return QString::fromUcs4(&code, 1).toStdString(); }

std::string Utf8Of(std::u16string_view utf16) { return QStringView(utf16).toUtf8().toStdString(); }

std::u16string Utf16Of(std::string_view utf8) {
  return QString::fromUtf8(utf8.data(), utf8.size()).toStdU16String();
}

// H₂O becomes H_2O and x¹⁰ becomes x^10, while x² keeps its single byte for ². A zero character is
// passed on as a zero byte instead of being spelled out.
std::string FromUtf8(std::string_view utf8) {
  std::string result;
  for (const auto& [mark, characters] : ScriptRowsOf(CodePointsOf(utf8), Squares::StayCharacters)) {
    if (mark) result += mark;
    for (const char32_t code : characters) {
      if (const char byte = ByteOf(code); byte || code == 0)
        result += byte;
      else
        result += PlainFormOf(code);
    }
  }
  return result;
}

std::u32string CodePointsOf(std::string_view utf8) {
  const QString text = QString::fromUtf8(utf8.data(), qsizetype(utf8.size()));
  // Composing first lets an e with a separate accent become é, which has a byte.
  QList<uint> codes = text.normalized(QString::NormalizationForm_C).toUcs4();
  // Letters of the mathematical alphabets, such as a bold 𝐱, become plain ones. Those below
  // U+10000, such as ℝ, are left alone.
  for (uint& code : codes)
    if (QChar::requiresSurrogates(code) && QChar::decompositionTag(code) == QChar::Font)
      code = QChar::decomposition(code)[0].unicode();
  return {codes.begin(), codes.end()};
}

std::vector<ScriptRow> ScriptRowsOf(std::u32string_view given, Squares squares) {
  std::vector<ScriptRow> rows;
  const std::u32string apart = WithFractionsApart(given);
  std::u32string_view text = apart;
  while (!text.empty()) {
    const char mark = ScriptMarkOf(text.front());
    // The first character always matches its own mark, so each row takes at least one and the loop
    // ends.
    const auto end =
        std::ranges::find_if(text, [mark](char32_t code) { return ScriptMarkOf(code) != mark; });
    ScriptRow row{mark, {text.begin(), end}};
    text.remove_prefix(row.characters.size());
    // A raised row of nothing but ¹, ² and ³ can stay as it is, because all three have bytes. In
    // ¹⁰ the zero has none, so the whole row keeps its mark and goes on the line.
    if (squares == Squares::StayCharacters && row.characters.find_first_not_of(U"¹²³") == text.npos)
      row.mark = 0;
    if (row.mark) std::ranges::transform(row.characters, row.characters.begin(), OnTheLine);
    rows.push_back(std::move(row));
  }
  return rows;
}

// Judged by the character and not by the C locale, so bytes such as 0xE9, é, count as letters.
bool IsLetter(uint8_t byte) { return QChar(UnicodeOf(byte)).isLetter(); }
bool IsLetterOrDigit(uint8_t byte) { return QChar(UnicodeOf(byte)).isLetterOrNumber(); }

}  // namespace platform
