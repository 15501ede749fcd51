/*
 * Holds the user guide and the recipe scripts to the same steps. Sections are cut out of
 * index.html by regular expression, their marked-up steps become script lines, and these must
 * equal the lines of the script named after the section, in the same order. The section's name
 * also leads to its picture, and counting both sides catches a script without a recipe.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <set>
#include <sstream>

using testing::SizeIs;

namespace fs = std::filesystem;

namespace {

const fs::path kRecipes = fs::path(TESTS_FOLDER) / "guide";
const fs::path kGuide = fs::path(TESTS_FOLDER) / "../share/faqtower/userslib";

using Lines = std::vector<std::string>;

std::string ReadText(const fs::path& path) {
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

// All that a reader is told to type, press and choose, as the lines of a script.
Lines StepsOfRecipe(std::string html) {
  // The ampersand comes last, so that "&amp;lt;" ends as "&lt;" and is not turned into "<".
  for (const auto& [entity, character] : {std::pair{"&lt;", "<"}, {"&gt;", ">"}, {"&amp;", "&"}})
    html = std::regex_replace(html, std::regex(entity), character);
  static const std::map<std::string, std::string> kVerbs = {
      {"code", "type "}, {"kbd", "key "}, {"b", "menu "}};
  // [^] matches line ends too, and \1 makes the closing tag match the opening one.
  static const std::regex kStep("<(code|kbd|b)>([^]*?)</\\1>");
  Lines steps;
  for (std::sregex_iterator step(html.begin(), html.end(), kStep), end; step != end; ++step)
    steps.push_back(kVerbs.at((*step)[1]) + step->str(2));
  return steps;
}

Lines StepsOfScript(const fs::path& path) {
  Lines steps;
  std::ifstream script(path);
  // Other lines, such as checks or remarks, have no counterpart in the guide.
  for (std::string line; std::getline(script, line);)
    if (line.starts_with("type ") || line.starts_with("key ") || line.starts_with("menu "))
      steps.push_back(line);
  return steps;
}

// The recipes' scripts run as tests of their own.
TEST(Guide, EachRecipeIsAScriptAndHasItsPicture) {
  const std::string guide = ReadText(kGuide / "index.html");
  static const std::regex kSection("<section id=\"([^\"]+)\">[^]*?<ol>([^]*?)</ol>");
  std::set<std::string> recipes;
  for (std::sregex_iterator section(guide.begin(), guide.end(), kSection), end; section != end;
       ++section) {
    const std::string name = section->str(1);
    recipes.insert(name);
    EXPECT_EQ(StepsOfRecipe(section->str(2)), StepsOfScript(kRecipes / (name + ".script"))) << name;
    EXPECT_TRUE(fs::exists(kGuide / "pictures" / (name + ".png"))) << name;
  }
  EXPECT_THAT(recipes, SizeIs(std::distance(fs::directory_iterator(kRecipes), {})));
}

}  // namespace
