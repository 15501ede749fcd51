/*
 * Reads the clipboard as text, as an expression or as a summary of what it offers. Text goes
 * through FirstText, which prefers the code of an expression object and then takes the first
 * format in its caller's list that can be fetched, in UTF-8. GetClipboardText turns that into the
 * program's own characters, while TextToPaste chooses its list by whether a comment is being
 * edited and may turn expression code into a formula. Functions here that need the clipboard get a
 * data object from OleGetClipboard themselves, except those that are handed one.
 */
#include "interchange/clipboard/reading.h"

#include "boxes/code/code.h"
#include "boxes/document.h"
#include "interchange/catalogs/catalog.h"
#include "interchange/catalogs/catalog_writer.h"
#include "interchange/clipboard/clipboard.h"
#include "interchange/clipboard/clipboard_object.h"
#include "interchange/clipboard/desktop_formats.h"
#include "interchange/com/bytes.h"
#include "notebook/comments.h"
#include "notebook/format/record_text.h"
#include "notebook/notebook.h"
#include "notebook/paste.h"
#include "platform/desktop/clipboard_owner.h"
#include "platform/text_encoding.h"
#include "portable/runtime/error.h"

namespace {

// The class identifier follows the four bytes of the size, so the size has to be taken off first.
// Checking the class here keeps other programs' objects from being opened as expressions.
bool DescribesExprObject(IDataObject& data) {
  const HGLOBAL block = FetchRendering(data, cfObjectDescriptor).hGlobal;
  if (!block) return false;
  std::string_view descriptor = *block;
  TakeLowFirst<uint32_t>(descriptor);  // its size
  return GuidFromBytes(descriptor) == kExpressionClass;
}

std::optional<std::string> ContentsOfObject(IDataObject& data) {
  STGMEDIUM medium = FetchRendering(data, cfEmbeddedObject, TYMED_ISTORAGE);
  // An object that was itself embedded is preferred; the source form is fetched only when there is
  // no such storage.
  if (!medium.pstg) medium = FetchRendering(data, cfEmbedSource, TYMED_ISTORAGE);
  if (!medium.pstg) return std::nullopt;
  const Counted<IStream> stream = OpenStreamAnyhow(*medium.pstg, "Contents");
  return stream ? ReadWholeStream(*stream) : std::nullopt;
}

// In UTF-8, from the first of the formats that can be had.
std::optional<std::string> FirstText(std::initializer_list<CLIPFORMAT> formats) {
  const Counted<IDataObject> data = OleGetClipboard();
  // An expression object wins whatever the list says, so the order of the formats matters only
  // when there is none.
  if (std::string code; ExprObjectFromClipboard(*data, &code)) return platform::ToUtf8(code);
  for (const CLIPFORMAT format : formats)
    if (const HGLOBAL block = FetchRendering(*data, format).hGlobal)
      return format == CF_UNICODETEXT ? Utf8OfUnicodeBlock(*block)
                                      : platform::ToUtf8(UpToTerminator(*block));
  return std::nullopt;
}

bool IsFormulaSelected() {
  // While a comment is being edited no term is looked up, so the answer is false.
  const Term selected = gCurrentNotebook && !gEditedComment ? FirstSelectedTerm() : nullptr;
  return selected && FormulaOfStatement(EnclosingStatement(selected));
}

}  // namespace

ClipboardContents QueryClipboardContents() {
  const Counted<IDataObject> data = OleGetClipboard();
  const std::optional<std::string> text = GetClipboardText();
  // Empty text counts too, with a length of 0. The length is measured after conversion to the
  // program's own characters, so it can differ from the length in UTF-8.
  return {.expression = text.has_value(),
          .picture = Offers(*data, CF_METAFILEPICT, TYMED_MFPICT) ||
                     Offers(*data, CF_ENHMETAFILE, TYMED_ENHMF) || Offers(*data, CF_DIB) ||
                     Offers(*data, CF_BITMAP, TYMED_GDI) || Offers(*data, cfMathTypeEF),
          .richText = Offers(*data, cfRichText) || Offers(*data, cfRichEditTextAndObjects),
          .textLength = text ? text->size() : 0};
}

std::optional<std::string> GetClipboardText() {
  const std::optional<std::string> utf8 = FirstText({CF_UNICODETEXT, CF_TEXT, cfExpression});
  return utf8 ? std::optional(platform::FromUtf8(*utf8)) : std::nullopt;
}

std::optional<std::string> TextToPaste() {
  // Checked before anything is fetched, since an owner that does not answer would otherwise look
  // like an empty clipboard.
  if (!platform::ClipboardOwnerAnswers()) oRaiseError(Message::ClipboardSilent);
  const std::optional<std::string> utf8 =
      gEditedComment ? FirstText({cfTypeset, cfExpression, CF_UNICODETEXT, CF_TEXT})
                     : FirstText({cfStatements, cfExpression, CF_UNICODETEXT, CF_TEXT, cfTypeset});
  if (!utf8) return std::nullopt;
  // Only a comment copies expressions in a format of their own.
  if (Offers(*OleGetClipboard(), cfExpression) && IsFormulaSelected())
    if (ExprPtr expression = ReadExprCodeFromBytes(platform::FromUtf8(*utf8)))
      if (const std::string formula = WithLineFeeds(PlainTextOf(std::move(expression)));
          ReadsAsFormula(formula))
        return formula;
  // Also reached when a formula is selected but the code cannot be read or its plain text does not
  // read as a formula; the text is then pasted unconverted.
  return WithLineFeeds(*utf8);
}

std::string PlainTextOf(ExprPtr expression, const PortColor& background) {
  LoadCatalogFile("VeriText.cat");
  // Only a document tells its paragraphs apart.
  return WriteCatalogText(*DocumentFromExpr(std::move(expression)), background);
}

ExprPtr ExprObjectFromClipboard(IDataObject& data, std::string* code) {
  const std::optional<std::string> contents =
      DescribesExprObject(data) ? ContentsOfObject(data) : std::nullopt;
  // The reader gets the whole stream, but the caller's code stops at the terminator, so bytes
  // after it never pass for code.
  ExprPtr expression = contents ? ReadExprCodeFromBytes(*contents) : nullptr;
  if (expression && code) *code = UpToTerminator(*contents);
  return expression;
}

HGLOBAL ReadClipboardMtef() { return FetchRendering(*OleGetClipboard(), cfMathTypeEF).hGlobal; }
