/*
 * Writes an expression as rich text that carries an embedded object in the OLE 1 form.
 * WinUfo::writeRtf renders the code into a storage, flattens that to bytes, and writes them in
 * hexadecimal as the object's data, followed by a metafile presentation. The same metafile is
 * repeated as the result, which a reader can show without opening the object. The small writers
 * each put out one part of this stream, so the order of their calls is the format itself.
 */
#include "interchange/clipboard/rich_text.h"

#include "boxes/code/code.h"
#include "boxes/layout/layout.h"
#include "interchange/clipboard/compound_file.h"
#include "interchange/embedding/object_storage.h"
#include "interchange/pictures/picture.h"
#include "notebook/format/record_text.h"

namespace {

constexpr char kClassWord[] = "quorvane";
constexpr uint32_t kOle1Version = 0x501, kEmbeddedObject = 2, kPresentation = 5;
// The four 16-bit fields that WritePresentation writes before the metafile take 4 * 2 = 8 bytes,
// and its size has to include them.
constexpr uint32_t kPictureFieldsSize = 8;
constexpr int kTwipsInCentimetre = 567, kHimetricInCentimetre = 1000;
constexpr double kHalfPointsInInch = 144;

// An inch of 2540 himetric gives 2540 * 567 / 1000 = 1440 twips, the fraction being dropped. The
// 64-bit parameter keeps the product from overflowing an int.
int Twips(int64_t himetric) { return int(himetric * kTwipsInCentimetre / kHimetricInCentimetre); }

void WriteNumberLine(oOStream& out, uint32_t number) { out.writeHex32(number).writeChar('\n'); }

void WriteBytesLine(oOStream& out, std::string_view bytes) {
  for (const char byte : bytes) out.writeHexByte(byte);
  out.writeChar('\n');
}

void WriteCountedBytes(oOStream& out, std::string_view bytes) {
  WriteNumberLine(out, uint32_t(bytes.size()));
  WriteBytesLine(out, bytes);
}

void WriteOle1Start(oOStream& out, uint32_t kind, const std::string& className) {
  WriteNumberLine(out, kOle1Version);
  WriteNumberLine(out, kind);
  // The terminator belongs to the counted bytes: the eight letters of kClassWord are written with
  // a count of 9.
  WriteCountedBytes(out, className + '\0');
}

void WriteEmbeddedObject(oOStream& out, std::string_view nativeData) {
  WriteOle1Start(out, kEmbeddedObject, kClassWord);
  WriteNumberLine(out, 0);  // no topic
  WriteNumberLine(out, 0);  // no item
  WriteCountedBytes(out, nativeData);
}

void WritePresentation(oOStream& out, std::string_view metafile, platform::Size extent) {
  WriteOle1Start(out, kPresentation, "METAFILEPICT");
  WriteNumberLine(out, extent.width);
  // The height is negated here, but not in the picture fields below.
  WriteNumberLine(out, -extent.height);
  WriteNumberLine(out, uint32_t(metafile.size()) + kPictureFieldsSize);
  out.writeHex16Pair(platform::kAnisotropic, extent.width).writeHex16Pair(extent.height, 0);
  out.writeChar('\n');
  WriteBytesLine(out, metafile);
}

// So that what is typed next to the object looks like it.
void WriteStyleOfFirstWord(oOStream& out, const eExpr& expression) {
  const eWord* first = nullptr;
  ForEachBox(expression, [&](const eExpr& box) {
    // The walk goes on after a match, so the test keeps later words from replacing the first.
    if (!first) first = BoxAs<eWord>(&box);
  });
  // Without a word, or with one that has no style of its own, nothing is written and the reader's
  // own style applies.
  if (!first || first->style == StyleId::Inherit) return;
  const ExprStyle style = ResolveStyle(UnpackStyle(first->style), StyleOf(StandardStyle::Default));
  out.write(style.bold == StyleSwitch::On ? "\\b" : "\\b0");
  out.write(style.italic != StyleSlant::Upright ? "\\i" : "\\i0");
  out.write(style.underline == StyleSwitch::On ? "\\ul" : "\\ul0");
  // Rich text counts font sizes in half points, so a size of 12 is written as 24.
  out.printf("\\fs%d", 2 * style.size);
}

HRESULT MakeNativeData(std::string_view code, std::string& nativeData) {
  STGMEDIUM medium;
  const HRESULT result = RenderObjectData(cfEmbedSource, &medium, {.contents = code});
  return Failed(result) ? result : WriteCompoundFile(*medium.pstg, nativeData);
}

}  // namespace

HRESULT WinUfo::writeRtf(std::string& rtf, std::string_view code) const {
  const ExprPtr expression = expr();
  if (isEmpty()) return E_FAIL;
  std::string nativeData;
  const std::string contents = code.empty() ? ExprCodeText(*expression) : std::string(code);
  if (const HRESULT result = MakeNativeData(contents, nativeData); Failed(result)) return result;

  // The layout has to be redone for the screen before the width and height are read, because
  // PixelsToHimetric takes them as pixels.
  RelayoutExpr(*expression, ScreenMeasurePort());
  const platform::Size extent{PixelsToHimetric(expression->width()),
                              PixelsToHimetric(expression->height())};
  const MetafilePicture& drawing = *metafile();
  const int height = bounds().height();
  // With the baseline at 15 of 20, a quarter lies below it. A drawing 2540 himetric high is 144
  // half points, so the descent is 36 and the picture is lowered by \dn37.
  const double partBelowBaseline = height > 0 ? 1 - double(baseline()) / height : 0;
  const double descent =
      drawing.extent.height * kHalfPointsInInch / platform::kHimetricInInch * partBelowBaseline;

  StringStream out;
  out.write("{\\rtf1");
  WriteStyleOfFirstWord(out, *expression);
  out.printLine(R"({\object\objemb{\*\objclass %s}\objw%d\objh%d{\*\objdata )", kClassWord,
                Twips(extent.width), Twips(extent.height));
  WriteEmbeddedObject(out, nativeData);
  WritePresentation(out, drawing.metafile.bytes(), extent);
  out.printLine(R"(}{\result{\dn%d{\pict\wmetafile8\picw%d\pich%d )", int(descent + 1),
                drawing.extent.width, drawing.extent.height);
  WriteBytesLine(out, drawing.metafile.bytes());
  // Closes the picture, the lowered group, the result, the object and the document, in that order.
  out.write("}}}}}");
  // Set only at the very end, so a failure above leaves the caller's string as it was.
  rtf = std::move(out.text);
  return S_OK;
}

HGLOBAL NewOle1LinkBlock(const char* className, const char* document, const char* item) {
  if (!className || !document || !item) return nullptr;
  // Each name ends with a terminator and one more closes the block, so an empty name still keeps
  // its place.
  return NewGlobalBlock(std::string(className) + '\0' + document + '\0' + item + '\0' + '\0');
}
