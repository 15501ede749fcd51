/*
 * Writes the HTML that shows a notebook or a single equation through the browser plug-in, and puts
 * it on the clipboard or returns it as a page. Both kinds of tag pair an object element with an
 * embed element inside it that repeats the same source and size, for browsers that pass over the
 * object. The notebook's tag takes its size from the root's box, so CopyTagOf and WebPageOf have
 * the layout made before they ask for it. InstallWebPages hands these two to the notebook code
 * through gNotebookCalls.
 */
#include "interchange/desktop/web_page.h"

#include <algorithm>

#include "boxes/code/code.h"
#include "boxes/editor/editor.h"
#include "interchange/catalogs/catalog_writer.h"
#include "interchange/clipboard/clipboard.h"
#include "interchange/clipboard/desktop_formats.h"
#include "interchange/html.h"
#include "interchange/pictures/expressions.h"
#include "notebook/files/files.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"
#include "platform/desktop/system.h"
#include "platform/text_encoding.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/streams.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/library_strings.h"
#include "view/refresh.h"

namespace {

constexpr char kObjectStart[] =
    R"(<object id="QVPlugin" name="QVPlugin" classid="clsid:5D2A7E10-3C4B-4F61-9A28-1B7C0E94F3A6" )";
constexpr char kTypeParameter[] = "<param name=\"type\" value=\"plugin/x-veridane\"> \n";

constexpr unsigned char kFirstEntity = 160;
// Indexed by the character less 160, with 96 names for 160 to 255. The letter é is 233, so entry
// 73, "eacute", is its name.
constexpr const char* kEntityNames[] = {
    "nbsp",   "iexcl",  "cent",   "pound",  "curren", "yen",    "brvbar", "sect",   "uml",
    "copy",   "ordf",   "laquo",  "not",    "shy",    "reg",    "macr",   "deg",    "plusmn",
    "sup2",   "sup3",   "acute",  "micro",  "para",   "middot", "cedil",  "sup1",   "ordm",
    "raquo",  "frac14", "frac12", "frac34", "iquest", "Agrave", "Aacute", "Acirc",  "Atilde",
    "Auml",   "Aring",  "AElig",  "Ccedil", "Egrave", "Eacute", "Ecirc",  "Euml",   "Igrave",
    "Iacute", "Icirc",  "Iuml",   "ETH",    "Ntilde", "Ograve", "Oacute", "Ocirc",  "Otilde",
    "Ouml",   "times",  "Oslash", "Ugrave", "Uacute", "Ucirc",  "Uuml",   "Yacute", "THORN",
    "szlig",  "agrave", "aacute", "acirc",  "atilde", "auml",   "aring",  "aelig",  "ccedil",
    "egrave", "eacute", "ecirc",  "euml",   "igrave", "iacute", "icirc",  "iuml",   "eth",
    "ntilde", "ograve", "oacute", "ocirc",  "otilde", "ouml",   "divide", "oslash", "ugrave",
    "uacute", "ucirc",  "uuml",   "yacute", "thorn",  "yuml"};

// There is no site, so without a setting the address leads nowhere.
std::string AddressSetting(const char* key, const char* otherwise) {
  return HtmlEscapeText(platform::ReadSetting(key).value_or(otherwise));
}

// Browsers expect the version as numbers parted by commas. A version text like "3.0b2 Trial" is
// cut at the first space and becomes 3,0,2; without a space the whole text is used.
std::string CodebaseAttribute() {
  std::string version = oLoadResString(ProductString::Version);
  version = version.substr(0, version.find(' '));
  std::ranges::replace_if(
      version, [](char c) { return c == '.' || c == 'b'; }, ',');
  return "codebase=\"" +
         AddressSetting("Web/Control", "https://plugin.quorvane.invalid/control.cab") +
         "#Version=" + version + "\" \n";
}

std::string DownloadPage() {
  return AddressSetting("Web/PluginHost", "https://plugin.quorvane.invalid") +
         "/3.0/?type=downplug&lang=" + oLoadResString(LibraryString::LanguageCode);
}

// The page names no encoding, so its accented letters are entities as well.
std::string EscapeProse(std::string_view text) {
  std::string escaped;
  // The markup is escaped first, as otherwise the ampersands of the entities added here would be
  // escaped in turn. The byte must be unsigned: as a signed char, an accented letter would be
  // negative and miss the comparison. Bytes from 128 to 159 have no name in the table and pass
  // unchanged.
  for (const unsigned char c : HtmlEscapeText(text))
    if (c >= kFirstEntity)
      escaped += oFormat("&%s;", kEntityNames[c - kFirstEntity]);
    else
      escaped += c;
  return escaped;
}

std::string EscapeForUrl(std::string_view name) {
  constexpr std::string_view kUnsafe = "\"<>\\^[]`{|}";
  std::string escaped;
  for (const unsigned char c : name)
    if (c <= ' ' || c >= '~' || kUnsafe.find(c) != kUnsafe.npos)
      escaped += oFormat("%%%02x", c);
    else
      escaped += c;
  return escaped;
}

void CopyTagOf(Notebook& notebook) {
  const std::string name = CopyFileNamePart(notebook.path);
  // Only advice: the tag is copied all the same, with the name as it is.
  if (!IsPluginNotebookName(name)) oShowInfoMessage(Message::TagWantsPluginName);
  EnsureNotebookLayout(&notebook);
  CopyTextToClipboard(WritePluginObjectTag(name, notebook.root));
}

std::string WebPageOf(Notebook& notebook, const std::string& fileName) {
  const std::string baseName =
      fileName.substr(0, fileName.size() - FileExtensionOf(fileName).size());
  EnsureNotebookLayout(&notebook);
  oOMemoryStream out;
  // The title is converted because EscapeProse takes each byte for one letter. The file's name
  // stays in UTF-8, since EscapeForUrl writes it byte by byte.
  WriteWebPageHtml(out, platform::FromUtf8(baseName), baseName, notebook.root, {});
  return out.takeBuffer();
}

std::string EquationTag(eExpr& row, const PortColor& background, bool transparent) {
  constexpr int kBorder = 2;
  const ScopedSet restoreDpi(gPictureDpi);
  // The picture is built just to be measured and is dropped at once.
  const PictureSize pixels = GetWinUfoSize(*NewWinUfoFromExpr(row, row, background, transparent));
  const std::string size =
      oFormat(R"( width="%d" height="%d"     )", pixels.width + kBorder, pixels.height + kBorder);
  const std::string code = HtmlEscapeText(
      ExprCodeText(row, {"\n", transparent ? kNoBackground : background, {.data = false}}));
  // The attribute needs some colour, so a transparent equation says white here, while its code
  // carries kNoBackground. A background of red 255, green 128 and blue 0 gives "#ff8000".
  const std::string colour = transparent ? R"("#FFFFFF" )"
                                         : oFormat(R"("#%02x%02x%02x" )", background.red,
                                                   background.green, background.blue);

  std::string tag = std::string(kObjectStart) + ' ' + CodebaseAttribute();
  tag += R"(align="center" border="0" )" + size + "> \n" + kTypeParameter;
  tag += R"(<param name="bgcolor" value=)" + colour + "> \n";
  tag += R"(<param name="exprcode" value=")" + code + "\"> \n";
  tag += R"(<embed type="plugin/x-veridane" exprcode=")" + code + "\" \n";
  tag += MadeWithParameter() + ' ' + size + R"( align="center" bgcolor=)" + colour;
  return tag + " > \n\n</object>\n";
}

// The clipboard's form of HTML: a whole page, after a header that says where its parts begin.
std::string DescribeHtmlFragment(const std::string& fragment) {
  const auto header = [](std::size_t page, std::size_t end, std::size_t from, std::size_t to) {
    // Ten digits for each offset keep the header's length the same whatever the numbers are. That
    // is why a header full of zeros can be measured below before the real offsets are known.
    return oFormat(
        "Version:0.9\nStartHTML:%010zu\nEndHTML:%010zu\nStartFragment:%010zu\n"
        "EndFragment:%010zu\nStartSelection:%010zu\nEndSelection:%010zu\n",
        page, end, from, to, from, to);
  };
  const std::string before =
      R"(<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 4.01 Transitional//EN" )"
      "\"http://www.w3.org/TR/html4/loose.dtd\">\n<HTML>\n<BODY>\n<!--StartFragment-->";
  const std::string page = before + fragment + "<!--EndFragment--> </BODY> </HTML>";
  const std::size_t start = header(0, 0, 0, 0).size();
  // All offsets count bytes from the start of the header. The header has 150 bytes and the text
  // before the fragment 137, so a fragment of 500 bytes runs from 287 to 787.
  const std::size_t from = start + before.size();
  return header(start, start + page.size(), from, from + fragment.size()) + page;
}

}  // namespace

void CopyPluginObjectTag() {
  // Without a path there is no file name for the tag, so saving comes first and this call copies
  // nothing itself.
  if (gCurrentNotebook->path.empty())
    SaveNotebookAsPlugIn();
  else
    CopyTagOf(*gCurrentNotebook);
}

void CopyEquationHtmlFragment() {
  const ExprPtr row = CopyExprSelection();
  // With nothing selected the clipboard keeps what it has.
  if (!row || row->childCount() == 0) return;
  const std::string tag = EquationTag(*row, gExprEditor->background, gExprEditor->noBackground);
  CopyTextToClipboard(DescribeHtmlFragment(tag), RegisterClipboardFormat(kHtmlFormatName));
}

bool IsPluginNotebookName(std::string_view fileName) {
  return oSameTextNoCase(FileExtensionOf(fileName), oFileExtensionOfKind(FileKind::PluginNotebook));
}

std::string WritePluginObjectTag(std::string_view fileName, Term root) {
  constexpr int kLeastWidth = 430;
  constexpr platform::Size kControls{16, 27};
  const BoxRect& box = Node(root).box;
  // A box 300 wide would need 316 with the controls and is raised to 430; one 600 wide gives 616.
  // The height has no such minimum: 200 gives 227.
  const std::string width =
      oFormat("width=\"%d\"", std::max(box.width() + kControls.width, kLeastWidth));
  const std::string height = oFormat("height=\"%d\"", box.height() + kControls.height);
  // A quotation mark in the name becomes %22, so it can't end the attribute early. The name has no
  // folder, so the page looks for the notebook beside itself.
  const std::string source = '"' + EscapeForUrl(fileName) + '"';

  std::string tag = std::string(" ") + kObjectStart + '\n' + CodebaseAttribute();
  tag += R"(align="baseline" border="0" )" + width + ' ' + height + " >\n";
  tag += kTypeParameter;
  tag += R"(<param name="src" value=)" + source + ">\n";
  tag += "<embed src=" + source + ' ' + height + ' ' + width;
  tag += R"( type="plugin/x-veridane" pluginspage=")" + DownloadPage() + "\">\n ";
  return tag + "</embed>\n<noembed>\n    No support for QV Objects \n</noembed>\n</object>\n";
}

void WriteWebPageHtml(oOStream& out, std::string_view title, std::string_view baseName, Term root,
                      std::string_view description) {
  const std::string heading = EscapeProse(title);
  out.writeLine("<HTML>").writeLine("<HEAD>");
  out.printLine("<META NAME=GENERATOR content=\"Quorvane Forge %s\">\n",
                oLoadResString(ProductString::Version));
  out.writeLine("<TITLE>" + heading + "</TITLE>").writeLine("</HEAD>");
  out.writeLine("<BODY bgcolor=#FFFFFF>").writeLine("<H1>" + heading + "</H1>");
  out.writeLine("<P>").writeLine(EscapeProse(description)).writeLine("<P>");
  // The extension is added here, so baseName must come without one: "demo" gives demo.vdp. The
  // page thus points to the plug-in's kind of file even when it was made from another kind.
  out.writeLine(WritePluginObjectTag(std::string(baseName) + ".vdp", root));
  out.writeLine("</body></html>");
}

// Must run before anything calls these two entries.
void InstallWebPages() {
  gNotebookCalls.copyPluginObjectTag = CopyTagOf;
  gNotebookCalls.webPageHtml = WebPageOf;
}
