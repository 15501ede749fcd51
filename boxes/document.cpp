#include "boxes/document.h"

#include <algorithm>
#include <utility>

namespace {

class DocumentBuilder {
 public:
  void add(ExprPtr box) {
    if (!box) return;
    if (box->boxClass == BoxClass::Document) {
      addParagraphs(std::move(box));
    } else if (box->isString()) {
      for (ExprPtr& child : box->spliceChildren(0, box->childCount())) add(std::move(child));
    } else if (const auto* header = BoxAs<eHeader>(box.get())) {
      breakParagraph();
      SetParagraphSettings(paragraph(), *header);
    } else {
      paragraph().append(std::move(box));
    }
  }

  void breakParagraph() { document_->append(nullptr); }
  ExprPtr finish() { return std::move(document_); }

 private:
  eExpr& paragraph() { return *document_->child(document_->childCount() - 1); }

  void addParagraphs(ExprPtr source) {
    if (source->childCount() == 0) return;
    const int count = document_->childCount();
    document_->spliceChildren(paragraph().childCount() == 0 ? count - 1 : count, count,
                              source->spliceChildren(0, source->childCount()));
  }

  ExprPtr document_ = [] {
    ExprPtr document = std::make_unique<eMatrix>();
    document->append(nullptr);
    return document;
  }();
};

bool IsWordByte(char c) { return static_cast<unsigned char>(c) > ' '; }

bool IsDocument(const eExpr* box) {
  return box && box->boxClass == BoxClass::Document && box->childCount() > 0;
}

}  // namespace

ExprPtr NewTextDocument(std::string_view text) {
  DocumentBuilder builder;
  while (!text.empty()) {
    const std::string_view room = text.substr(0, kMaxWordLength);
    std::size_t length = std::ranges::find_if_not(room, IsWordByte) - room.begin();
    if (length > 0) builder.add(NewWordBox(text.substr(0, length)));
    if (text[0] == ' ') builder.add(NewPseudoBox(PseudoKind::Space));
    if (text[0] == '\t') builder.add(NewPseudoBox(PseudoKind::Tab));
    if (text[0] == '\r' || text[0] == '\n') builder.breakParagraph();
    if (text.starts_with("\r\n")) length = 2;
    text.remove_prefix(std::max<std::size_t>(length, 1));
  }
  return builder.finish();
}

ExprPtr DocumentFromExpr(ExprPtr expression) {
  if (IsDocument(expression.get())) return expression;
  PortColor background = expression ? expression->background : kNoBackground;
  if (expression && !background.set && IsDocument(expression->child(0)))
    background = expression->child(0)->background;

  DocumentBuilder builder;
  builder.add(std::move(expression));
  ExprPtr document = builder.finish();
  document->background = background;
  return document;
}

eMatrix& MakeDocument(ExprPtr& expression) {
  expression = DocumentFromExpr(std::move(expression));
  return static_cast<eMatrix&>(*expression);
}

std::vector<std::string> TextRuns(const eExpr& document) {
  std::vector<std::string> runs;
  ForEachBox(document, [&](const eExpr& box) {
    if (const auto* word = BoxAs<eWord>(&box)) runs.push_back(word->text);
  });
  return runs;
}

ParagraphSettings SettingsOfParagraph(const eExpr& paragraph) {
  const ParagraphSettings* header = BoxAs<eHeader>(paragraph.child(0));
  return header ? *header : ParagraphSettings{};
}

void SetParagraphSettings(eExpr& paragraph, const ParagraphSettings& settings) {
  ExprPtr header = settings == ParagraphSettings{} ? nullptr : NewHeaderBox(settings);
  ReplaceRowRange(paragraph, 0, BoxAs<eHeader>(paragraph.child(0)) ? 1 : 0, std::move(header));
}
