/*
 * Turns a tree of boxes into the text that the reader accepts. The size of the tree is checked
 * first; then a writer walks it depth first, putting out a style whenever it changes, then the
 * letter of the box, its content and its slots. The number of each style and the start of the
 * current line are kept along the way, so one writer serves one code.
 */
#include <map>

#include "boxes/code/code.h"
#include "boxes/code/code_letters.h"
#include "portable/runtime/streams.h"

oOMemoryStream* gExprCodeOut = nullptr;

namespace code {
namespace {

// Not a strict limit: a line runs on until the next part begins.
constexpr int kLineLength = 72;

class Writer {
 public:
  Writer(oOStream& out, const ExprCodeOptions& options)
      : out_(out),
        options_(options),
        lineBreak_(options.lineBreak.substr(0, options.lineBreak.find(kSeparator))),
        lineStart_(out.count()) {}

  void writeCode(const eExpr& root) {
    out_.write(kOpening);
    if (options_.background.set)
      begin(kBackground).writeCompactInt(PortColorToRGB(options_.background));
    writeItem(root);
    out_.write(kClosing);
  }

 private:
  // Lines break only before the letter that begins a part.
  oOStream& begin(char letter) {
    if (!lineBreak_.empty() && out_.count() - lineStart_ > kLineLength) {
      out_.writeChar(kSeparator).write(lineBreak_).writeChar(kSeparator);
      lineStart_ = out_.count();
    }
    return out_.writeChar(letter);
  }

  // Spaces are escaped too, as \20. The cast keeps bytes above 127 from becoming negative numbers.
  void writeText(std::string_view text) {
    for (const char c : text) {
      if (IsPlain(c))
        out_.writeChar(c);
      else
        out_.writeChar(kEscape).writeHexByte(static_cast<std::uint8_t>(c));
    }
    out_.writeChar(kTextEnd);
  }

  void useStyle(StyleId id) {
    // Resolved before the comparison, so that styles which come out the same share one number.
    if (options_.resolveStyles)
      id = PackStyle(ResolveStyle(UnpackStyle(id), StyleOf(StandardStyle::Default)));
    if (std::exchange(style_, id) == id) return;
    // The number is the size of the map before the insertion. As Inherit holds 0, the first new
    // style gets 1, the same count that the reader keeps.
    const auto [entry, isNew] = numbers_.try_emplace(id, static_cast<int>(numbers_.size()));
    if (!isNew) {
      begin(kOldStyle).writeCompactInt(entry->second);
      return;
    }
    if (entry->second > kMaxStyles) RaiseDamaged();
    WriteStyleNumbers(begin(kNewStyle), UnpackStyle(id));
    writeText(UnpackStyle(id).font);
  }

  // A row within a row has no letter: its children stand in its place.
  void writeItem(const eExpr& box) {
    if (box.isString()) {
      for (int i = 0; i < box.childCount(); ++i)
        if (const eExpr* child = box.child(i)) writeItem(*child);
      return;
    }
    const auto* word = BoxAs<eText>(&box);
    // The reader refuses an empty word, so it is left out, along with its style.
    if (word && word->text.empty()) return;
    // Must come before the letter of the box, because a style is an item of its own.
    if (const auto* character = BoxAs<eChar>(&box)) useStyle(character->style);
    begin(LetterOf(kClassLetters, box.boxClass));
    if (word)
      writeText(word->text);
    else
      writeContent(box);
  }

  void writeContent(const eExpr& box) {
    if (const auto* pseudo = BoxAs<ePseudo>(&box)) {
      out_.writeChar(LetterOf(kPseudoLetters, pseudo->kind));
    } else if (const auto* holder = BoxAs<eUFO>(&box)) {
      holder->picture->write(out_, lineBreak_, options_.pictures);
      out_.writeChar(kSlotsEnd);
    } else if (const auto* header = BoxAs<eHeader>(&box)) {
      out_.writeCompactInt(static_cast<int>(header->align));
      out_.writeCompactInt(static_cast<int>(header->tabs.size()));
      for (const int tab : header->tabs) out_.writeCompactInt(tab);
    } else if (const auto* matrix = BoxAs<eMatrix>(&box)) {
      out_.writeCompactInt(matrix->rows()).writeCompactInt(matrix->columns);
      writeSlots(box);
    } else {
      out_.writeCompactInt(box.variant);
      writeSlots(box);
    }
  }

  void writeSlots(const eExpr& box) {
    const bool isDocument = box.boxClass == BoxClass::Document;
    for (int i = 0; i < box.childCount(); ++i) {
      begin(isDocument ? kParagraphStart : kRowStart);
      // A slot's own row writes no brackets, so they are put around it here.
      writeItem(*box.child(i));
      out_.writeChar(isDocument ? kParagraphEnd : kRowEnd);
    }
    out_.writeChar(kSlotsEnd);
  }

  oOStream& out_;
  const ExprCodeOptions& options_;
  std::string_view lineBreak_;
  int lineStart_;
  // Both start as the reader does, with Inherit open under number 0.
  StyleId style_ = StyleId::Inherit;
  std::map<StyleId, int> numbers_{{StyleId::Inherit, 0}};
};

// Keeps line ends as they are.
class StringStream : public oOStream {
 public:
  std::string text;

 private:
  void store(std::string_view bytes) override { text += bytes; }
};

}  // namespace
}  // namespace code

bool FitsExprCode(const eExpr& box) {
  int boxes = 0;
  bool fits = TemplateDepth(box) <= kMaxTemplateDepth;
  ForEachBox(box, [&](const eExpr& each) {
    ++boxes;
    if (each.boxClass == BoxClass::Document || each.boxClass == BoxClass::Matrix)
      fits = fits && static_cast<const eMatrix&>(each).rows() <= kMaxBoxMatrixSide;
  });
  return fits && boxes <= code::kMaxBoxes;
}

void WriteExprCode(oOStream* out, const eExpr& box, const ExprCodeOptions& options) {
  // Checked before the first byte, so a tree that does not fit leaves the stream as it was. This
  // raises even when there is no stream to write to.
  if (!FitsExprCode(box)) code::RaiseDamaged();
  if (!out) out = gExprCodeOut;
  if (out) code::Writer(*out, options).writeCode(box);
}

std::string ExprCodeText(const eExpr& box, const ExprCodeOptions& options) {
  code::StringStream out;
  WriteExprCode(&out, box, options);
  return std::move(out.text);
}
