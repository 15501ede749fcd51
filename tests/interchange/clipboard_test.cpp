/*
 * Checks what copying puts on the clipboard and what pasting makes of it, for this program and for
 * others. The first tests drive the data object by itself: its renderings, media and enumerator.
 * The next ones set clipboard data as another program would and read it back. The Copying tests go
 * through the menu and compare the platform's text, the private formats and the resulting code or
 * lines. The clipboard is shared state, so a later step often depends on what the one before left
 * there.
 */
#include "interchange/clipboard/clipboard.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "../boxes/code_of.h"
#include "interchange/clipboard/clipboard_object.h"
#include "interchange/clipboard/desktop_formats.h"
#include "interchange/clipboard/reading.h"
#include "interchange/com/bytes.h"
#include "notebook/comments.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/file_kinds.h"
#include "tests/driver/program.h"

using testing::ElementsAre;
using namespace std::string_literals;

namespace {

constexpr int kCopyForFormix = 518;

std::string TextIn(IDataObject& data, CLIPFORMAT format) {
  const HGLOBAL block = FetchRendering(data, format).hGlobal;
  return block ? std::string(UpToTerminator(*block)) : "(none)";
}

TEST(ClipboardObject, GivesTheFirstRenderingThatMatchesAndLivesAsLongAsItsMedia) {
  Counted<IDataObject> data = NewClipboardObject();
  AddTextRendering(*data, CF_TEXT, "A");
  AddTextRendering(*data, CF_TEXT, "B");
  STGMEDIUM medium;
  EXPECT_EQ(data->GetData({.cfFormat = CF_TEXT, .dwAspect = DVASPECT_ICON}, medium),
            DV_E_FORMATETC);
  EXPECT_EQ(data->QueryGetData(ContentFormat(CF_TEXT, TYMED_ISTREAM)), S_FALSE);
  ASSERT_EQ(data->GetData(ContentFormat(CF_TEXT, TYMED_HGLOBAL | TYMED_ISTREAM), medium), S_OK);
  EXPECT_EQ(*medium.hGlobal, "A\0"s);

  // From here the medium alone keeps the object alive, and its release pointer leads back to the
  // object.
  data = nullptr;
  data = Query<IDataObject>(medium.pUnkForRelease.get());
  const FORMATETC dib = ContentFormat(CF_DIB);
  EXPECT_EQ(data->SetData(&dib, &medium, false), E_FAIL);
  EXPECT_EQ(RenderingsOf(*data).size(), 2u);
  // A null medium is accepted and leaves the object without its texts, though the format names
  // CF_DIB.
  EXPECT_EQ(data->SetData(&dib, nullptr, true), S_OK);
  EXPECT_FALSE(Offers(*data, CF_TEXT));
}

TEST(ClipboardObject, ListsItsFormatsInOrderAndCopiesStreamsAndStorages) {
  const Counted<IDataObject> data = NewClipboardObject();
  const Counted<IStorage> storage = NewStorageInMemory();
  WriteNewStream(*storage, "Contents", "stored");
  AddTextRendering(*data, CF_TEXT, "A");
  AddRendering(*data, cfNative, {.tymed = TYMED_ISTREAM, .pstm = NewStreamInMemory("streamed")});
  AddRendering(*data, cfEmbedSource, StorageMedium(storage));

  Counted<IEnumFORMATETC> formats, clone;
  EXPECT_EQ(data->EnumFormatEtc(DATADIR_SET, formats), E_FAIL);
  ASSERT_EQ(data->EnumFormatEtc(DATADIR_GET, formats), S_OK);
  FORMATETC got[3];
  uint32_t count = 0;
  // The count may be left out only when a single format is asked for.
  EXPECT_EQ(formats->Next(2, got, nullptr), E_POINTER);
  EXPECT_EQ(formats->Next(1, got, nullptr), S_OK);
  formats->Clone(clone);
  // Two formats remain after the first. Skipping three fails and must leave the position alone,
  // since skipping two then succeeds and reaches the end.
  EXPECT_EQ(formats->Skip(3), S_FALSE);
  EXPECT_EQ(formats->Skip(2), S_OK);
  EXPECT_EQ(formats->Next(1, got, nullptr), S_FALSE);
  // The clone still stands at the second format. It returns two of the three asked for with S_OK,
  // so count tells how many entries of got are filled.
  EXPECT_EQ(clone->Next(3, got, &count), S_OK);
  EXPECT_THAT(std::span(got, count), ElementsAre(ContentFormat(cfNative, TYMED_ISTREAM),
                                                 ContentFormat(cfEmbedSource, TYMED_ISTORAGE)));

  // One medium offers both a stream and a storage, and the format asked for decides which is
  // filled. The text was added as neither and is refused.
  STGMEDIUM here{.pstm = NewStreamInMemory(), .pstg = NewStorageInMemory()};
  EXPECT_EQ(data->GetDataHere(ContentFormat(CF_TEXT), here), DV_E_FORMATETC);
  EXPECT_EQ(data->GetDataHere(got[0], here), S_OK);
  EXPECT_EQ(data->GetDataHere(got[1], here), S_OK);
  EXPECT_EQ(ReadWholeStream(*here.pstm), "streamed");
  EXPECT_EQ(ReadWholeStream(*OpenStreamAnyhow(*here.pstg, "Contents")), "stored");
}

TEST(Clipboard, TellsWhatAnotherProgramOffers) {
  // The length counts characters up to the terminator: ab\0c has 2, and é€中 has 3 although it
  // takes 8 bytes.
  const std::pair<std::vector<platform::ClipboardData>, ClipboardContents> kCases[] = {
      {{}, {}},
      {{{"image/png", "x"}}, {.picture = true}},
      {{{"image/x-emf", "x"}}, {.picture = true}},
      {{{"MathType EF", "x"}}, {.picture = true}},
      {{{"Quorvane Forge Expression", "ab\0c"s}}, {.expression = true, .textLength = 2}},
      {{{"text/plain", "é€中"}, {"text/rtf", "x"}},
       {.expression = true, .richText = true, .textLength = 3}}};
  for (const auto& [data, contents] : kCases) {
    platform::SetClipboard(std::nullopt, data);
    EXPECT_EQ(QueryClipboardContents(), contents) << (data.empty() ? "" : data[0].format);
    EXPECT_EQ(bool(ReadClipboardMtef()), !data.empty() && data[0].format == "MathType EF");
  }
  // Reads what the last case left on the clipboard. The character without a single-byte form
  // becomes a question mark.
  EXPECT_EQ(GetClipboardText(), "\xE9\x80?");
  EXPECT_EQ(RenderingsOf(*OleGetClipboard()).size(), 3u);
  EXPECT_EQ(Utf8OfUnicodeBlock("a\0b\0c"s), "ab");
}

TEST(Clipboard, OtherProgramsGetHtmlWithoutItsHeader) {
  // The header is 14 bytes long, as its own offset says, so only <p> is handed on.
  EXPECT_TRUE(CopyTextToClipboard("StartHTML:014\n<p>", RegisterClipboardFormat(kHtmlFormatName)));
  EXPECT_EQ(platform::ClipboardBytes("text/html"), "<p>");
  CreateClipboardDataObject();
  // The new object is empty and is not put on the clipboard, so the HTML from before stays.
  EXPECT_FALSE(PutDataObjectOnClipboard());
  EXPECT_TRUE(platform::ClipboardHas("text/html"));
}

TEST(Clipboard, AnObjectOfTheEquationEditorIsItsCodeUnlessItIsDamaged) {
  // Builds an embedded object in memory: a descriptor that names its class and a storage with the
  // code. The storage is wrapped read-only, so reading has to manage without write access.
  const auto textOfObject = [](const std::string& descriptor, const std::string& contents) {
    const Counted<IStorage> storage = NewStorageInMemory();
    WriteNewStream(*storage, "Contents", contents);
    CreateClipboardDataObject();
    AddRendering(*gClipboardObject, cfObjectDescriptor, GlobalMedium(descriptor));
    AddRendering(*gClipboardObject, cfEmbedSource, StorageMedium(NewReadOnlyStorage(*storage)));
    PutDataObjectOnClipboard();
    return GetClipboardText();
  };
  const std::string descriptor = "size" + GuidBytes(kExpressionClass), code = Framed("wx;");
  EXPECT_EQ(textOfObject(descriptor, code + "\0tail"s), code);
  EXPECT_FALSE(textOfObject("size" + GuidBytes(IUnknown::kIid), code));
  // The class id comes last in the descriptor, so each shortened one lacks part of it and is
  // refused even though the code is whole.
  for (size_t i = 0; i < descriptor.size(); ++i)
    EXPECT_FALSE(textOfObject(descriptor.substr(0, i), code));
  for (size_t i = 0; i < code.size(); ++i)
    EXPECT_FALSE(textOfObject(descriptor, code.substr(0, i)));
}

class Copying : public testing::Test {
 protected:
  // The text arrives as UTF-8 on the system clipboard, so it takes the path of text from another
  // program.
  void paste(const std::string& utf8) {
    platform::SetClipboard(std::nullopt, {{"text/plain", utf8}});
    program_.menu(MenuCommand::Paste);
  }
  void selectAllText() {
    // Three steps out take in the whole text of the comments used here.
    for (int i = 0; i < 3; ++i) program_.code(Command::SelectOut);
  }
  static std::string editedCode() { return CodeOf(*CommentRecordOf(gEditedComment)->text); }

  Program program_;
};

TEST_F(Copying, ACommentGoesToOtherProgramsAsWordsAndToPasteWithItsStructure) {
  paste(Framed("wr;H  " + kBoldStyle + "Q![w1;][wx;]."));
  paste(" é, α ≤ ∞");
  const std::string words = "r\n(1)/(x) é, α ≤ ∞", code = editedCode();
  for (const int item : {MenuCommand::Copy, MenuCommand::Cut}) {
    selectAllText();
    program_.menu(item);
    EXPECT_EQ(platform::ClipboardUtf8(), words);
    // After a cut the plain text carries no code, yet the paste below still brings back the whole
    // structure.
    EXPECT_EQ(HasExprCode(TextIn(*OleGetClipboard(), CF_TEXT)), item == MenuCommand::Copy);
    EXPECT_EQ(editedCode() == code, item == MenuCommand::Copy);
    EndCommentEdit();
    program_.menu(MenuCommand::Paste);
    EXPECT_EQ(editedCode(), code);
  }
  selectAllText();
  program_.menu(kCopyForFormix);
  EXPECT_EQ(platform::ClipboardUtf8(), words);
  EXPECT_FALSE(Offers(*OleGetClipboard(), cfExpression));
}

TEST_F(Copying, ACommentShowsWhatWasCopiedInTheNotebook) {
  program_.type("y=1/x");
  program_.select(2);
  program_.menu(MenuCommand::GraphCurve);
  program_.idle();
  // Copies the selection and pastes it into a new comment, which is still being edited when the
  // call returns.
  const auto pasted = [&] {
    program_.menu(MenuCommand::Copy);
    program_.code(Command::NewComment);
    program_.menu(MenuCommand::Paste);
    return editedCode();
  };
  const std::string fraction = R"(Q!\[.*w1;\]\[.*wx;\]\.)";
  program_.select(2, {0, 1});
  EXPECT_THAT(pasted(), testing::MatchesRegex(R"(P!!\()" + fraction + R"(\)\.)"));
  // The formula brings along the graph made from it, which gives a second line beginning with U.
  program_.select(2);
  EXPECT_THAT(pasted(), testing::MatchesRegex(R"(P"!\(.*wy;.*)" + fraction + R"(\)\(U.*\)\.)"));

  // In a notebook they are still statements. Another program may hand on no more than these.
  EndCommentEdit();
  const std::string statements = TextIn(*OleGetClipboard(), cfStatements);
  program_.menu(MenuCommand::Paste);
  EXPECT_TRUE(Is(FirstSelectedTerm(), Kind::Assumption));
  program_.code(Command::NewComment);
  paste(statements);
  EXPECT_THAT(program_.takeMessages(), ElementsAre(int(Message::CannotTypeset)));
}

TEST_F(Copying, OtherProgramsGetStatementsAsLinesOfText) {
  program_.type("y='p*x^2");
  program_.select(2);
  program_.menu(MenuCommand::GraphCurve);
  program_.code(Command::NewComment);
  program_.type("Two  words");
  EndCommentEdit();
  program_.select(2);
  // Statements 2 to 4 include the graph, which gives no line of text.
  program_.select(4, {}, true);
  program_.menu(MenuCommand::Copy);
  EXPECT_EQ(platform::ClipboardUtf8(), "y = π*x^2\nTwo  words");

  // Another running program finds the statements beside them.
  const std::vector<std::string> lines = NotebookLines();
  // The private format must win over the plain text beside it. It brings three statements, the
  // graph included, where the single word would give one.
  platform::SetClipboard("text",
                         {{"Quorvane Forge Statements", TextIn(*OleGetClipboard(), cfStatements)}});
  program_.menu(MenuCommand::Paste);
  EXPECT_EQ(NotebookLines().size(), lines.size() + 3);

  program_.select(3);
  program_.menu(MenuCommand::Copy);
  EXPECT_FALSE(platform::ClipboardHasText());
}

TEST_F(Copying, TextFromOtherProgramsGoesOnWhereItIsPasted) {
  // A: marks what was read as mathematics and Q: what stayed as words. Pasted text joins the typed
  // text where the two read as one expression: 7x and -3 give 7*x - 3. A sum without a leading
  // operator goes in as one factor, so 3 and x + 1 give 3*(x + 1). In a relation only the left
  // side is joined, as in 7*x != 5. After a number, != is read as a factorial and an equals sign,
  // so 5!=120 differs from x!=3.
  struct {
    const char *typed, *pasted, *line;
  } constexpr kPieces[] = {
      {"x^2", "− 3x + 2 = 0", "A: x^2 - 3*x + 2 = 0"},
      {"7x", "-3", "A: 7*x - 3"},
      {"7x", "+ 3", "A: 7*x + 3"},
      {"7x", " = 8", "A: 7*x = 8"},
      {"7x", "·5", "A: 7*x*5"},
      {"7x", "≤ 5y", "A: 7*x <= 5*y"},
      {"7x", "+ 3 = 8", "A: 7*x + 3 = 8"},
      {"7x", "· 2 + 1", "Q: \xB7 2 + 1"},
      {"7x", "/ 2 = 3", "A: 7*x/2 = 3"},
      {"", "3x + 2 = 12  (2)", "Q: 3x + 2 = 12 (2)"},
      {"", "(a) 3x = 12", "Q: (a) 3x = 12"},
      {"", "(2) 3x + 2x", "Q: (2) 3x + 2x"},
      {"", "(x) - 3", "A: x - 3"},
      {"", "3x = 12 (2 marks)", "Q: 3x = 12 (2 marks)"},
      {"", "y = 1/x (x > 0)", "Q: y = 1/x (x > 0)"},
      {"", "x 2 − 5x = 0", "Q: x 2 - 5x = 0"},
      {"", "v = vel t", "A: v = vel*t"},
      {"", "x = (2)", "A: x = 2"},
      {"", "(x) + 3 = 5", "A: x + 3 = 5"},
      {"", "P (A) = 2 sin (x)", "A: P(A) = 2*sin(x)"},
      {"", "y = sin⁻¹ (1)", "A: y = (sin^(-1))(1)"},
      {"", "sin^(-1)(x)", "A: (sin^(-1))(x)"},
      {"", "y = 2 (x + 1)", "A: y = 2*(x + 1)"},
      {"x^2-", "3x = 8", "A: x^2 - 3*x = 8"},
      {"7", "x ≠ 5", "A: 7*x != 5"},
      {"7x", "+ y", "A: 7*x + y"},
      {"7", "x = 3 or x = 4", "Q: x = 3 or x = 4"},
      {"7", "=> x = 3", "Q: => x = 3"},
      {"3", "x + 1", "A: 3*(x + 1)"},
      {"x=", "−4", "A: x = -4"},
      {"x=5", "Preis: 5 €", "Q: Preis: 5 \x80"},
      {"", "2ⁿ⁻¹+aₙ₋₁", "A: 2^(n - 1) + a_(n - 1)"},
      {"", "√x₁", "A: Sqrt[x_1]"},
      {"", "Fₛ = 2e⁽ˣ⁺¹⁾", "A: F_s = 2*e^(x + 1)"},
      {"", "2ⁿᵈ law", "Q: 2 nd law"},
      {"", "Solve 3x = 12", "Q: Solve 3x = 12"},
      {"", "1 1/2 + 2", "Q: 1 1/2 + 2"},
      {"", "3.5 4.2", "Q: 3.5 4.2"},
      {"", "sin⁻¹ 0.5", "A: sin^(-1)*0.5"},
      {"", "Expand (x + 3)(x − 2)", "Q: Expand (x + 3)(x - 2)"},
      {"", "Evaluate -3 + 5", "Q: Evaluate -3 + 5"},
      {"", "x = 1 or 2", "Q: x = 1 or 2"},
      {"", "speed (t) = 3t", "A: speed(t) = 3*t"},
      {"", "cost = price (1 + r)", "A: cost = price(1 + r)"},
      {"", "p = rho g h", "A: p = rho*g*h"},
      {"", "y = ½x² + 3", "A: y = 1/2*x^2 + 3"},
      {"3+", "½", "A: 3 + 1/2"},
      {"", "2½x", "Q: 2\xBDx"},
      {"", "𝑥² − 5ℎ = 𝟔", "A: x^2 - 5*h = 6"},
      {"7x", "/ (x + 1) = 3", "A: 7*x/(x + 1) = 3"},
      {"", "5!=120", "A: 5! = 120"},
      {"", "x!=3", "A: x != 3"},
      {"a=", "12345.678", "A: a = 12345.678"},
  };
  for (const auto& [typed, pasted, line] : kPieces) {
    program_.menu(MenuCommand::NewNotebook);
    program_.type(typed);
    paste(pasted);
    EXPECT_EQ(NotebookLines().back(), line) << pasted;
  }
}

TEST_F(Copying, CutRemovesNothingThatWasNotCopied) {
  program_.type("x+1");
  program_.select(2);
  const std::vector<std::string> lines = NotebookLines();
  {
    // With no function to take the text, the copy fails, and the cut must then leave the statement
    // in place. The block restores the function before the next steps.
    const ScopedSet refusing(gNotebookCalls.setClipboardText, {});
    program_.menu(MenuCommand::Cut);
  }
  EXPECT_EQ(NotebookLines(), lines);

  paste("Some words here");
  selectAllText();
  const std::string code = editedCode();
  // From here on the catalog that turns a comment into words cannot be found. The cut must fail
  // before it removes anything, and the clipboard keeps what paste() put there.
  const ScopedSet withoutCatalog(gProgramPaths.sharedFolder, "/nowhere/");
  program_.menu(MenuCommand::Cut);
  EXPECT_THAT(program_.takeMessages(), ElementsAre(int(Message::FileNotFound)));
  EXPECT_EQ(editedCode(), code);
  EXPECT_EQ(platform::ClipboardText(), "Some words here");
}

TEST_F(Copying, ForFormixOnePartGoesAsCodeAndComesBackTypesetInAComment) {
  paste("y = 1/x");
  // Selects both sides of the equation, two parts at once, which this command answers with a
  // message.
  program_.select(2, {0, 0});
  program_.select(2, {0, 1}, true);
  program_.menu(kCopyForFormix);
  EXPECT_THAT(program_.takeMessages(), ElementsAre(int(Message::CopyOfMultipleSelection)));

  program_.select(2, {0, 1});
  program_.menu(kCopyForFormix);
  EXPECT_TRUE(HasExprCode(*platform::ClipboardText()));
  program_.menu(MenuCommand::Paste);
  EXPECT_THAT(editedCode(), testing::MatchesRegex(R"(P!!\(Q!\[.*w1;\]\[.*wx;\]\.\)\.)"));
}

}  // namespace
