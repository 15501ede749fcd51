#include "interchange/catalogs/catalog.h"

#include <algorithm>
#include <charconv>
#include <span>

#include "boxes/code/code.h"
#include "interchange/catalogs/template_codes.h"
#include "portable/runtime/error.h"
#include "portable/runtime/records.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/file_kinds.h"

std::unique_ptr<TranslationCatalog> gCatalog;

namespace {

constexpr std::size_t kEscapeDigits = 3;

struct Loading {
  TranslationCatalog* catalog = nullptr;
  std::span<std::string> stringsToCome;  // of the open table
};

// The handlers of tagged records get nothing but the stream.
Loading gLoading;

template <class Array>
auto* ElementOrNull(Array& array, int index) {
  return index >= 0 && index < std::ssize(array) ? &array[index] : nullptr;
}

void BeginTable(oIStream& in) {
  const int index = in.readCompactInt();
  in.readCompactInt();  // the size, which growing strings don't need
  in.readUntil('\n');
  gLoading.stringsToCome = {};
  if (CatalogStringTable* table = ElementOrNull(gLoading.catalog->tables, index)) {
    table->fill({});
    gLoading.stringsToCome = *table;
  }
}

void ReadString(oIStream& in) {
  std::string text = in.readUntil('\n');
  if (gLoading.stringsToCome.empty()) return;
  gLoading.stringsToCome.front() = std::move(text);
  gLoading.stringsToCome = gLoading.stringsToCome.subspan(1);
}

void EndTable(oIStream& in) {
  gLoading.stringsToCome = {};
  in.readUntil('\n');
}

void ReadFontEntry(oIStream& in) {
  ExprStyle* const entry = ElementOrNull(gLoading.catalog->fontEntries, in.readCompactInt());
  const ExprStyle style = ReadStyle(in);
  if (entry) *entry = style;
}

void ReadPattern(oIStream& in) {
  const ExprPtr row = ReadExprCode(in);
  gLoading.catalog->pattern = row->childCount() > 0 ? row->detachChild(0) : nullptr;
  in.readUntil('\n');
}

}  // namespace

std::unique_ptr<TranslationCatalog> NewCatalog() {
  auto catalog = std::make_unique<TranslationCatalog>();
  catalog->tables[TranslationCatalog::kTemplates][TemplateCode::WholeText] = "?a?b";
  CatalogStringTable& characters = catalog->tables[TranslationCatalog::kCharacters];
  for (std::size_t byte = 0; byte < characters.size(); ++byte)
    characters[byte] = DefaultCatalogString(byte);
  std::ranges::fill(std::span(catalog->tables).subspan(TranslationCatalog::kFirstFont), characters);
  catalog->pattern = NewMatrixBox(1, 2);
  for (const int cell : {0, 1}) catalog->pattern->setChild(cell, NewPlaceholder());
  return catalog;
}

void CopyCatalog(TranslationCatalog& to, const TranslationCatalog& from) {
  to.tables = from.tables;
  to.fontEntries = from.fontEntries;
}

void LoadCatalog(TranslationCatalog& catalog, oIStream& in) {
  const ScopedSet loading(gLoading, {&catalog});
  catalog.pattern = nullptr;
  oClearRecordHandlers();
  oAddRecordHandler("Cb", BeginTable);
  oAddRecordHandler("Ce", EndTable);
  oAddRecordHandler("Cs", ReadString);
  oAddRecordHandler("Cf", ReadFontEntry);
  oAddRecordHandler("Cp", ReadPattern);
  oReadTaggedRecords(in);
}

void LoadCatalogFile(std::string_view name) {
  const std::string path = oFindProgramFile(name);
  const Message error = oCatchError([&] { LoadCatalog(*gCatalog, *NewIFileStream(path)); });
  // The streams' own message would advise to force a notebook open.
  if (error == Message::DamagedNotebook || error == Message::DamagedExpressionText)
    oRaiseError(Message::DamagedCatalog, path);
  RaiseIfError(error);
}

void LoadMathMLCatalog() {
  gCatalog = NewCatalog();
  const Message error = oCatchError([] { LoadCatalogFile("MathML.cat"); });
  if (error == Message::None) return;
  gCatalog = NewCatalog();
  oShowErrorMessage(error);
  oShowInfoMessage(Message::CatalogDefaultsInForce);
}

std::string EscapeCatalogText(std::string_view text) {
  std::string escaped;
  for (const unsigned char byte : text)
    escaped += byte >= ' ' && byte <= '~' ? std::string(1, byte) : oFormat("?%03d", byte);
  return escaped;
}

std::string UnescapeCatalogText(std::string_view text) {
  std::string plain;
  for (; !text.empty(); text.remove_prefix(1)) {
    const std::string_view digits = text.substr(1, kEscapeDigits);
    unsigned byte = 0;
    if (text.front() == '?' && digits.size() == kEscapeDigits &&
        std::from_chars(digits.begin(), digits.end(), byte).ptr == digits.end()) {
      plain += static_cast<char>(byte);
      text.remove_prefix(kEscapeDigits);
    } else {
      plain += text.front();
    }
  }
  return plain;
}

std::string DefaultCatalogString(unsigned char byte) {
  return byte == 0 ? "?" : EscapeCatalogText(std::string(1, byte));
}
