/*
 * Feeds equations in the binary MTEF format to the reader and checks the box trees and the
 * messages that result. Test data is written as hexadecimal text, turned into bytes, read into
 * boxes and then either outlined as a short string or saved and read again. Besides well-formed
 * equations there are systematic variations, very deep nesting and single damaged bytes, for which
 * the reader must still return boxes that can be saved. Messages collect in the program until a
 * test takes them.
 */
#include <gmock/gmock.h>

#include <set>
#include <sstream>

#include "boxes/code/code.h"
#include "interchange/catalogs/mtef_reader.h"
#include "portable/runtime/message.h"
#include "tests/driver/program.h"

using testing::ElementsAre;

namespace {

std::string Bytes(const std::string& hex) {
  std::istringstream in(hex);
  std::string bytes;
  // Numbers have to be separated by blanks; reading ends at the first piece that is not
  // hexadecimal.
  for (int byte; in >> std::hex >> byte;) bytes += char(byte);
  return bytes;
}

// Words as they are, templates as their variant and their slots, matrices with their shape.
std::string Outline(const eExpr& box) {
  if (const auto* word = BoxAs<eWord>(&box)) return word->text;
  if (const auto* pseudo = BoxAs<ePseudo>(&box)) return {'#', char(pseudo->kind)};
  // Children of a row are joined with blanks and those of other boxes with commas. An empty slot
  // leaves nothing between its commas, so a template of variant 1 with only its second slot filled
  // reads 1(,b).
  std::string parts;
  for (int i = 0; i < box.childCount(); ++i)
    parts += (i == 0 ? "" : box.isString() ? " " : ",") + Outline(*box.child(i));
  if (const auto* matrix = BoxAs<eMatrix>(&box))
    return std::to_string(matrix->rows()) + 'x' + std::to_string(matrix->columns) + '(' + parts +
           ')';
  return box.isString() ? parts : std::to_string(box.variant) + '(' + parts + ')';
}

// x is a bare character, while a and b are complete slots with their own end byte. The blanks
// around them keep neighbouring numbers apart when pieces are joined. They must stay above the
// table, which is built from them at start-up.
const std::string x = " 02 83 78 ", a = " 01 02 83 61 00 ", b = " 01 02 83 62 00 ";

const std::pair<std::string, const char*> kEquations[] = {
    {"01" + x + "02 83 32 00", "x2"},
    {"01" + x + "0A 08 01 41 00 09 65 00 01 02 88 32 00", "x 2"},
    {"01" + x + "12 82 66 02 98 02 02 97 09 00", "x #s f #t #t #T"},
    {"01 22 83 66 06 06 06 09 00" + x + "00", "23(f \xA2\xA2) x"},
    {"01 02 8B 4B 02 8B 4C 00", "... #-"},
    {"01 03 0E 00 00 01 00" + b + "00" + x + "00", "1(,b) x"},
    {"01 03 01 00 00" + a + "02 96 5B 02 96 29 00 00", "113(a)"},
    {"01 03 0D 01 00" + a + b + "00 03 10 01 00" + a + "00 00", "0(a,b) 59(a)"},
    {"01" + x + "03 0F 00 00 11" + a + "00 03 2C 01 00" + b + "00 00", "0(x,,a) 9(,b,)"},
    {"01 03 15 05 00" + a + b + a + "02 86 F2 00 00", "16(a,b,a)"},
    {"01 03 1D 01 00" + a + b + a + "02 86 53 00 00", "14(a,S,b,a)"},
    {"01 03 2A 02 00" + a + b + a + "00 00", "4(,a,b,a)"},
    {"01 03 2D 00 00" + a + b + x + x + x + "00 00", "52(a) 3(b)"},
    {"04 01 01" + a + b + a + "00", "3x1(a,b,a)"},
    {"01 05 01 01 01 04 01 00 00 00" + a + b + a + b + "00 00", "4x1(a,b,a,b)"},
};

TEST(Mtef, BecomesBoxes) {
  Program program;
  for (const auto& [hex, outline] : kEquations) {
    EXPECT_EQ(Outline(*ReadMtefEquation(Bytes(hex))), outline);
    EXPECT_THAT(program.takeMessages(), ElementsAre(int(Message::ForeignExpression))) << outline;
  }
  // Data of this kind gives a null pointer and one message, whereas a failed equation gives an
  // empty row.
  EXPECT_EQ(ReadMtefData(Bytes("05 01")), nullptr);
  EXPECT_THAT(program.takeMessages(), ElementsAre(int(Message::NotYetImplemented)));
}

// Each is tried with every number of slots and of characters that a template may have.
TEST(Mtef, EveryTemplateIsRefusedOrMakesABoxThatCanBeSavedAndReadAgain) {
  Program program;
  std::set<int> refused;
  for (char selector = 0; selector <= 46; ++selector) {
    for (char variation = 0; variation <= 5; ++variation) {
      int understood = 0;
      for (const std::string& slots : {a, a + a, a + a + a}) {
        for (const std::string& signs : {std::string(), x, x + x, x + x + x}) {
          const ExprPtr row = ReadMtefEquation(Bytes("01 03") + selector + variation +
                                               Bytes("00" + slots + signs + "00 00"));
          // Counts how many of the 3 * 4 = 12 combinations of slots and characters produce
          // something for this selector and variation.
          understood += row->childCount() > 0;
          EXPECT_TRUE(ReadExprCodeFromBytes(ExprCodeText(*row))) << +selector << ' ' << +variation;
        }
      }
      // Exactly one combination should fit a template. A selector lands in the set as soon as one
      // of its variations fits none or several.
      if (understood != 1) refused.insert(selector);
    }
  }
  EXPECT_THAT(refused, ElementsAre(18, 19, 20, 27, 28, 40, 46));
  program.takeMessages();
}

TEST(Mtef, WhatIsNotUnderstoodGivesAMessageAndAnEmptyRow) {
  Program program;
  // stacked looks flat, but a script template takes what precedes it as its base, so 5000 of them
  // nest as deeply as the templates in nested, which are opened and never closed.
  std::string nested, stacked = "01" + x, cut = kEquations[5].first;
  for (int depth = 0; depth < 5000; ++depth) {
    nested += "01 03 0D 00 00 ";
    stacked += "03 0F 00 00" + a + "00 ";
  }
  // Removes two characters of the hexadecimal text, which is the single end byte of the equation.
  cut.resize(cut.size() - 2);
  for (const std::string& hex : {x, std::string("01 02 98 03 00"), "01 03 12 00 00" + a + "00 00",
                                 nested, stacked + "00", cut}) {
    EXPECT_EQ(ReadMtefEquation(Bytes(hex))->childCount(), 0);
    EXPECT_THAT(program.takeMessages(), ElementsAre(int(Message::ForeignExpression),
                                                    int(Message::ExpressionNotUnderstood)));
  }
}

TEST(Mtef, DamagedDataGivesOnlyBoxesThatCanBeSavedAndReadAgain) {
  Program program;
  // These indices pick the character with embellishments, two templates with three slots, and the
  // matrix with partition bytes.
  for (const std::size_t which : {3, 9, 10, 14}) {
    const std::string whole = Bytes(kEquations[which].first);
    for (std::size_t place = 0; place < whole.size(); ++place)
      for (const char byte : {'\0', '\x03', '\x22', '\xFF'}) {
        // Starts from the sound bytes each time, so that one byte at most is wrong. Messages are
        // not checked, because some changes still give a readable equation.
        std::string changed = whole;
        changed[place] = byte;
        EXPECT_TRUE(ReadExprCodeFromBytes(ExprCodeText(*ReadMtefEquation(changed))))
            << which << " at " << place;
      }
  }
}

}  // namespace
