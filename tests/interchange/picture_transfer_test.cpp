#include "interchange/clipboard/picture_transfer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "../boxes/code_of.h"
#include "boxes/command_codes.h"
#include "engine/terms/payload.h"
#include "interchange/clipboard/clipboard.h"
#include "interchange/clipboard/clipboard_object.h"
#include "interchange/clipboard/copy_commands.h"
#include "interchange/clipboard/desktop_formats.h"
#include "interchange/clipboard/drag.h"
#include "interchange/clipboard/rich_text.h"
#include "interchange/com/bytes.h"
#include "interchange/pictures/conversions.h"
#include "interchange/pictures/png.h"
#include "notebook/comments.h"
#include "platform/metafile/dib.h"
#include "portable/runtime/scoped.h"
#include "tests/driver/program.h"

using platform::Size;
using testing::ElementsAre;
using namespace std::string_literals;

namespace {

const std::string kFraction = "Q![" + kBoldStyle + "w1;][wx;].";

// Red and blue, side by side.
std::string TwoPixelPng() { return WritePng({{2, 1}, {0, 255, 0, 0, 0, 0, 0, 255}}); }

class PictureTransfer : public testing::Test {
 protected:
  void paste(std::vector<platform::ClipboardData> data) {
    platform::SetClipboard(std::nullopt, std::move(data));
    program_.menu(MenuCommand::Paste);
  }
  void selectAllText() {
    for (int i = 0; i < 3; ++i) program_.code(Command::SelectOut);
  }
  // Those of the comment being edited.
  static std::vector<WinUfo> pictures() {
    std::vector<WinUfo> found;
    if (gEditedComment)
      ForEachBox(*CommentRecordOf(gEditedComment)->text, [&](const eExpr& box) {
        if (box.isPicture()) found.push_back(dynamic_cast<WinUfo&>(*BoxAs<eUFO>(&box)->picture));
      });
    return found;
  }
  static platform::Bitmap copiedImage() {
    return platform::BitmapFromDib(platform::ClipboardDib().value()).value();
  }
  static std::string wmfOfASquare() {
    return platform::WmfFileOfPicture(*BitmapToMetafilePict(platform::Bitmap({48, 48})));
  }

  Program program_;
};

TEST_F(PictureTransfer, AnImageLandsInTheCommentBeingEditedOrInANewOne) {
  for (const char* type : {"image/png", "image/tiff", "image/wmf"}) {
    paste({{type, "no image"}});
    EXPECT_THAT(program_.takeMessages(), ElementsAre(int(Message::PictureNotPasted))) << type;
  }
  EXPECT_EQ(NotebookLines().size(), 1u);
  paste({{"image/png", "no image"}, {"text/plain", "Its name, then"}});
  EXPECT_THAT(program_.takeMessages(), ElementsAre());
  program_.menu(MenuCommand::Undo);

  paste({{"image/png", TwoPixelPng()}});
  ASSERT_EQ(pictures().size(), 1u);
  EXPECT_EQ(pictures()[0].bitmap()->pixel({1, 0}), platform::MakeRgb(0, 0, 255));
  paste({{"image/png", TwoPixelPng()}, {"image/x-wmf", wmfOfASquare()}, {"text/plain", "Shape"}});
  ASSERT_EQ(pictures().size(), 2u);
  EXPECT_EQ(pictures()[1].bounds().size(), (Size{48, 48}));

  // A spreadsheet offers a picture beside its numbers.
  EndCommentEdit();
  paste({{"image/png", TwoPixelPng()}, {"text/plain", "1\t2\n3\t4\n"}});
  EXPECT_TRUE(Is(ShownStatements().back().statement, Kind::Table));
}

TEST_F(PictureTransfer, AFormulaIsCopiedAsFinelyAsTheScreenShowsItAndComesBackOnItsBaseline) {
  program_.type("y=1/x");
  std::vector<Size> sizes;
  for (const int ratio : {1, 2}) {
    const ScopedSet screen(gScreenPictureDpi, ratio * platform::kDisplayDpi);
    program_.select(2);
    program_.menu(MenuCommand::CopyAsPicture);
    sizes.push_back(copiedImage().size());
    program_.menu(MenuCommand::Paste);
    ASSERT_EQ(pictures().size(), 1u);
    EXPECT_NEAR(pictures()[0].size().width, sizes[0].width, 1);
    EXPECT_NEAR(pictures()[0].size().height, sizes[0].height, 1);
    EXPECT_LT(pictures()[0].size().baseline, sizes[0].height * 3 / 4);
  }
  EXPECT_EQ(sizes[1], (Size{2 * sizes[0].width, 2 * sizes[0].height}));
}

TEST_F(PictureTransfer, ACaretCopiesNothingAndASlantedLetterKeepsItsTail) {
  platform::SetClipboard("before", {});
  program_.type("f+1");
  program_.menu(MenuCommand::CopyAsPicture);
  EXPECT_EQ(platform::ClipboardText(), "before");
  EXPECT_THAT(program_.takeMessages(), ElementsAre());

  program_.select(2);
  program_.menu(MenuCommand::CopyAsPicture);
  const platform::Bitmap image = copiedImage();
  for (int y = 0; y < image.size().height; ++y) EXPECT_EQ(image.pixel({0, y}), platform::kWhite);
}

TEST_F(PictureTransfer, AGraphAndAPartOfACommentAreCopiedAsPictures) {
  program_.type("y=x^2");
  program_.select(2);
  program_.menu(MenuCommand::GraphCurve);
  program_.idle();
  program_.select(3);
  program_.menu(MenuCommand::CopyAsPicture);
  EXPECT_GT(copiedImage().size().height, 150);

  paste({{"text/plain", "Some words"}});
  SetCommentBackColour(255, 255, 0);
  selectAllText();
  program_.menu(MenuCommand::CopyAsPicture);
  const platform::Bitmap line = copiedImage();
  EXPECT_LT(line.size().width, 100);
  EXPECT_EQ(line.pixel({1, line.size().height - 2}), platform::MakeRgb(255, 255, 0));

  const Term comment = gEditedComment;
  EndCommentEdit();
  program_.menu(MenuCommand::CopyAsPicture);
  EXPECT_TRUE(copiedImage() == line);

  BeginCommentEdit(comment);
  for (int i = 0; i < 20; ++i) paste({{"text/plain", " and more words"}});
  selectAllText();
  program_.menu(MenuCommand::CopyAsPicture);
  EXPECT_GT(copiedImage().size().height, 2 * line.size().height);
}

TEST_F(PictureTransfer, ALoneDrawingIsCutAsAnImageAndPastedAsItWas) {
  paste({{"image/wmf", wmfOfASquare()}});
  const std::string drawing = pictures().at(0).metafile()->metafile.bytes();
  selectAllText();
  program_.menu(MenuCommand::Cut);
  EXPECT_TRUE(pictures().empty());
  EXPECT_EQ(copiedImage().size(), (Size{48, 48}));
  program_.menu(MenuCommand::Paste);
  EXPECT_EQ(pictures().at(0).metafile()->metafile.bytes(), drawing);

  EndCommentEdit();
  platform::SetClipboard("other", {});
  program_.menu(MenuCommand::CopyAsPicture);
  EXPECT_EQ(copiedImage().size(), (Size{48, 48}));
}

TEST_F(PictureTransfer, AnExpressionComesBackFromEachRenderingThatCarriesIt) {
  const Counted<IDataObject> all = NewClipboardObject();
  NewPictureOnEditorsGround(*Expr(kFraction))->addRenderings(*all, {true, true, true, true, true});
  std::vector<CLIPFORMAT> order;
  for (const ClipboardRendering& each : RenderingsOf(*all)) order.push_back(each.format.cfFormat);
  EXPECT_THAT(order, ElementsAre(CF_DIB, CF_METAFILEPICT, CF_ENHMETAFILE, cfExpression, CF_TEXT,
                                 cfEmbedSource, cfObjectDescriptor, cfRichText));

  const std::string expected = "P!!(" + kFraction + ").";
  for (const char* type : {"image/wmf", "image/emf"}) {
    OleSetClipboard(*all);
    paste({{type, platform::ClipboardBytes(type).value()}});
    EXPECT_EQ(CodeOf(*CommentRecordOf(gEditedComment)->text), expected) << type;
    EXPECT_TRUE(EnhMetafileToMetafilePict(GetClipboardMetafile())) << type;
    EndCommentEdit();
  }

  constexpr size_t kImageSizePlace = 20;
  std::string dib = platform::DibFromBitmap(platform::Bitmap({1, 1})) + Framed(kFraction);
  dib.replace(kImageSizePlace, 4, LowFirst(uint32_t(dib.size() - platform::kDibHeaderBytes)));
  CreateClipboardDataObject();
  AddRendering(*gClipboardObject, CF_DIB, GlobalMedium(dib));
  PutDataObjectOnClipboard();
  EXPECT_EQ(CodeOf(*NewWinUfoFromClipboard()->expr()), kFraction);
}

TEST_F(PictureTransfer, ADamagedBlockMakesAPictureOfAFittingSizeOrNone) {
  const std::string bmp = "BM" + LowFirst(62) + LowFirst(0) + LowFirst(54) +
                          platform::DibFromBitmap(platform::Bitmap({2, 1}));
  const platform::ClipboardData kBlocks[] = {{"image/png", TwoPixelPng()}, {"image/bmp", bmp}};
  for (const auto& [type, whole] : kBlocks) {
    const auto pixelsIn = [&type = type](const std::string& bytes) {
      platform::SetClipboard(std::nullopt, {{type, bytes}});
      const Size size = NewWinUfoFromClipboard()->bounds().size();
      return size.width * size.height;
    };
    EXPECT_EQ(pixelsIn(whole), 2);
    for (size_t i = 0; i < whole.size(); ++i) {
      EXPECT_LE(pixelsIn(whole.substr(0, i)), 2) << type << " cut at " << i;
      for (const char byte : {'\0', '\x7F', '\xFF'})
        EXPECT_LT(pixelsIn(std::string(whole).replace(i, 1, 1, byte)), 1 << 19) << type << i;
    }
  }
}

TEST_F(PictureTransfer, RichTextHoldsTheCodeAsAnObjectAndTheDrawingAsItsResult) {
  std::string rtf;
  EXPECT_EQ(WinUfo().writeRtf(rtf), E_FAIL);
  const OwnedPicture picture = NewPictureOnEditorsGround(*Expr(kFraction));
  ASSERT_EQ(picture->writeRtf(rtf), S_OK);
  const auto hex = [](std::string_view bytes) {
    oOMemoryStream out;
    for (const char byte : bytes) out.writeHexByte(byte);
    return out.takeBuffer();
  };
  EXPECT_THAT(rtf, testing::StartsWith(R"({\rtf1\b\i0\ul0\fs24{\object\objemb)"
                                       R"({\*\objclass quorvane}\objw)"));
  EXPECT_THAT(rtf, testing::HasSubstr("\n01050000\n02000000\n09000000\n" + hex("quorvane\0"s) +
                                      "\n00000000\n00000000\n000A0000\nD0CF11E0"));
  EXPECT_THAT(rtf, testing::ContainsRegex(R"(\{\\result\{\\dn[12][0-9]\{\\pict\\wmetafile8)"));
  EXPECT_THAT(rtf, testing::EndsWith(hex(picture->metafile()->metafile.bytes()) + "\n}}}}}"));
  EXPECT_EQ(NewEmptyExprPicture()->writeRtf(rtf, "given"), S_OK);
  EXPECT_THAT(rtf, testing::HasSubstr(hex("given")));

  EXPECT_EQ(*NewOle1LinkBlock("a", "b", ""), "a\0b\0\0\0"s);
  EXPECT_FALSE(NewOle1LinkBlock("a", nullptr, "c"));
  const ScopedSet resolution(gPictureDpi, 100);
  EXPECT_EQ(InflateBoxByMargins({0, 0, 10, 10}, {1, 2, 3, 4}), (BoxRect{-1, -3, 14, 16}));
}

TEST_F(PictureTransfer, ADragGoesOnWhileAButtonIsDownAndEscapeCancelsIt) {
  constexpr BoxPoint kNowhere{-99999, -99999};
  BoxPoint point = kNowhere;
  EXPECT_FALSE(StartDragDrop(*Expr(kFraction), point));  // without a screen nobody takes it
  EXPECT_NE(point, kNowhere);

  const Counted<IDropSource> source = new CQVDropSource(point);
  EXPECT_EQ(source->QueryContinueDrag(false, MK_RBUTTON), S_OK);
  EXPECT_EQ(source->QueryContinueDrag(true, MK_LBUTTON), DRAGDROP_S_CANCEL);
  EXPECT_EQ(source->QueryContinueDrag(false, 0), DRAGDROP_S_DROP);
  EXPECT_EQ(source->GiveFeedback(0), DRAGDROP_S_USEDEFAULTCURSORS);
}

}  // namespace
