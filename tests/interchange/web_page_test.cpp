#include "interchange/desktop/web_page.h"

#include <gmock/gmock.h>

#include "boxes/command_codes.h"
#include "interchange/clipboard/clipboard.h"
#include "interchange/clipboard/clipboard_object.h"
#include "interchange/clipboard/desktop_formats.h"
#include "interchange/pictures/png.h"
#include "notebook/files/files.h"
#include "notebook/notebook.h"
#include "platform/desktop/clipboard.h"
#include "portable/runtime/files.h"
#include "portable/runtime/message.h"
#include "portable/ui/ports/pixmap.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "view/menu_commands.h"

using namespace testing;

namespace {

TEST(WebPage, TheTagHasTheEscapedNameAndRoomForTheNotebook) {
  const Program program;
  const Term root = gCurrentNotebook->root;
  Node(root).box = {.right = 300, .bottom = 100};
  EXPECT_THAT(WritePluginObjectTag("My \xE9~\"#.vdp", root),
              AllOf(HasSubstr(R"(<param name="src" value="My%20%e9%7e%22#.vdp">)"),
                    HasSubstr(R"(<embed src="My%20%e9%7e%22#.vdp" height="127" width="430" )"),
                    HasSubstr("#Version=3,0,0\"")));
  Node(root).box.right = 500;
  EXPECT_THAT(WritePluginObjectTag("a", root), HasSubstr(R"(width="516" height="127" >)"));
}

TEST(WebPage, TheMenuItemsCopyTheTagAndAdviseTheExtension) {
  const TemporaryFolder folder;
  Program program;
  CopyTextToClipboard("before");
  program.driver.answerFile({});
  program.menu(MenuCommand::CopyHtmlTag);
  EXPECT_EQ(platform::ClipboardText(), "before");

  program.driver.answerFile(folder / "Page.VDP");
  program.menu(MenuCommand::CopyHtmlTag);
  EXPECT_THAT(program.takeMessages(), IsEmpty());
  EXPECT_THAT(*platform::ClipboardText(), HasSubstr(R"(<embed src="Page.VDP")"));

  program.driver.answerFile(folder / "Page.vdn");
  program.menu(MenuCommand::SaveAs);
  program.menu(MenuCommand::CopyHtmlTag);
  EXPECT_THAT(program.takeMessages(), ElementsAre(int(::Message::TagWantsPluginName)));

  ASSERT_TRUE(SaveWebPage(folder / "R&é"));
  EXPECT_THAT(oReadFile(folder / "R&é.html"),
              AllOf(HasSubstr("<H1>R&amp;&eacute;</H1>"), HasSubstr(R"(src="R&%c3%a9.vdp")")));
}

TEST(WebPage, AnEquationsFragmentLiesWhereItsHeaderSaysWithoutThePixelsOfPictures) {
  constexpr std::size_t kMostCharacters = 2000;
  Program program;
  program.code(Command::NewComment);
  program.type("a<b");
  const PixelRows square{{100, 100}, std::vector<std::uint8_t>(100 * 100 * oPixMap::kPixelBytes)};
  platform::SetClipboard(std::nullopt, {{"image/png", WritePng(square)}});
  program.menu(MenuCommand::Paste);
  program.key("Ctrl+A");
  CopyEquationHtmlFragment();
  const std::string text =
      *FetchRendering(*OleGetClipboard(), RegisterClipboardFormat(kHtmlFormatName)).hGlobal;
  const auto offset = [&](const std::string& key) {
    return std::stoul(text.substr(text.find(key) + key.size()));
  };
  EXPECT_THAT(text.substr(offset("StartHTML:")), StartsWith("<!DOCTYPE"));
  EXPECT_THAT(text.substr(0, offset("EndHTML:")), EndsWith("</HTML>"));
  EXPECT_LT(text.size(), kMostCharacters);
  EXPECT_THAT(text.substr(0, offset("EndFragment:")).substr(offset("StartFragment:")),
              AllOf(StartsWith("<object "), HasSubstr("a&lt;b"), EndsWith("</object>\n")));
}

}  // namespace
