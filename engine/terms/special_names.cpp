#include "engine/terms/special_names.h"

#include <algorithm>
#include <array>

#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/terms/host.h"
#include "engine/terms/options.h"
#include "engine/terms/questions.h"

namespace {

using enum Predefined;
constexpr NameClass kConstant = NameClass::Constant;
constexpr NameClass kFunction = NameClass::Function;

constexpr std::string_view Sign(const char& sign) { return {&sign, 1}; }

constexpr SpecialNameEntry kSpecialNames[] = {
    {Pi, Sign(kPiSign), kConstant, 21508},
    {E, "e", kConstant, 21510},
    {Infinity, Sign(kInfinitySign), kConstant, 21507},
    {ImaginaryUnit, "i", kConstant, 21509},
    {Degree, Sign(kDegreeSign), kConstant, 21511},
    {Round, "round", kFunction, 21512},
    {Floor, "floor", kFunction, 21513},
    {Ceiling, "ceiling", kFunction, 21514},
    {Mod, "mod", kFunction, 21515},
    {Re, "Re", kFunction, 21517},
    {Im, "Im", kFunction, 21518},
    {Conjugate, "Conjugate", kFunction, 21519},
    {Min, "min", kFunction, 21521},
    {Max, "max", kFunction, 21522},
    {SolveNewton, "SolveNewton", kFunction, 21524},
    {Random, "Random", kFunction, 21525},
    {Log, "log", kFunction, 21526},
    {Ln, "ln", kFunction, 21527},
    {Exp, "exp", kFunction, 21528},
    {Gamma, Sign(kGammaSign), kFunction, 21533},
    {Differential, "d", NameClass::Operator, 21530},
    {IntegrationConstant, "Cint", kConstant, 21531},
    {Sin, "sin", kFunction, 21534},
    {Cos, "cos", kFunction, 21535},
    {Tan, "tan", kFunction, 21536},
    {Csc, "csc", kFunction, 21537},
    {Sec, "sec", kFunction, 21538},
    {Cot, "cot", kFunction, 21539},
    {Arcsin, "arcsin", kFunction, 21541},
    {Arccos, "arccos", kFunction, 21542},
    {Arctan, "arctan", kFunction, 21543},
    {Arccsc, "arccsc", kFunction, 21544},
    {Arcsec, "arcsec", kFunction, 21545},
    {Arccot, "arccot", kFunction, 21546},
    {Sinh, "sinh", kFunction, 21547},
    {Cosh, "cosh", kFunction, 21548},
    {Tanh, "tanh", kFunction, 21549},
    {Csch, "csch", kFunction, 21550},
    {Sech, "sech", kFunction, 21551},
    {Coth, "coth", kFunction, 21552},
    {Arcsinh, "arcsinh", kFunction, 21554},
    {Arccosh, "arccosh", kFunction, 21555},
    {Arctanh, "arctanh", kFunction, 21556},
    {Arccsch, "arccsch", kFunction, 21557},
    {Arcsech, "arcsech", kFunction, 21558},
    {Arccoth, "arccoth", kFunction, 21559},
    {FromPolar, "FromPolar", kFunction, 21560},
    {ToPolar, "ToPolar", kFunction, 21561},
    {FromCylindrical, "FromCylindrical", kFunction, 21562},
    {ToCylindrical, "ToCylindrical", kFunction, 21563},
    {FromSpherical, "FromSpherical", kFunction, 21564},
    {ToSpherical, "ToSpherical", kFunction, 21565},
    {RowsOf, "RowsOf", kFunction, 21572},
    {ColumnsOf, "ColumnsOf", kFunction, 21573},
    {ElementsOf, "ElementsOf", kFunction, 21574},
    {Left, "left", kConstant, 21575},
    {Right, "right", kConstant, 21576},
    {Bottom, "bottom", kConstant, 21577},
    {Top, "top", kConstant, 21578},
    {West, "west", kConstant, 21579},
    {East, "east", kConstant, 21580},
    {South, "south", kConstant, 21581},
    {North, "north", kConstant, 21582},
    {Radius, "radius", kConstant, 21583},
    {BesselJ, "J", kFunction, 21566},
    {BesselY, "Y", kFunction, 21567},
    {BesselI, "I", kFunction, 21568},
    {BesselK, "K", kFunction, 21569},
    {AiryAi, "Ai", kFunction, 21570},
    {AiryBi, "Bi", kFunction, 21571},
};

constexpr std::string_view kUserNameWord = "normal";
constexpr std::size_t kNumberLimit = static_cast<std::size_t>(Arccoth) + 1;

bool Declares(Term statement, Predefined number) {
  return Is(statement, Kind::Declaration) && NumberOfDeclaration(statement) == number;
}

// Simplify asks for the same few names all the time, so the place of the last find is tried first.
Term FindInTheory(Term theory, Predefined number) {
  static std::array<std::size_t, kNumberLimit> lastPlaces;
  std::size_t& place = lastPlaces[static_cast<std::size_t>(number) % kNumberLimit];
  const std::span<const Term> statements = BodyStatements(theory);
  if (place < statements.size() && Declares(statements[place], number)) return statements[place];

  const auto found = std::ranges::find_if(statements, [&](Term s) { return Declares(s, number); });
  if (found == statements.end()) return nullptr;
  place = found - statements.begin();
  return *found;
}

Term CurrentTheory() { return gNameContextTheory ? gNameContextTheory : gCurrentNotebookRoot; }

Message ObjectionToName(const std::string& name, Term theory) {
  if (name.empty() || name.size() > kMaxLeafText ||
      !std::ranges::all_of(name, gEngineHost.isNameCharacter))
    return Message::InvalidName;
  return FindDeclaration(theory, name) ? Message::NameInUse : Message::None;
}

Term AskToDeclarePredefinedName(Predefined number) {
  Term theory = CurrentTheory();
  if (!theory || !gMayAsk) oRaiseError(Message::NameNeedsDeclaration);
  Term root = theory;
  while (Parent(root)) root = Parent(root);

  std::string proposal(PredefinedNameText(number));
  if (FindDeclaration(theory, proposal)) proposal.clear();
  for (bool again = false;; again = true) {
    const std::optional<std::string> name = gEngineHost.introduceName(number, proposal, again);
    if (!name) oRaiseError(Message::UserBreak);
    const Message objection = ObjectionToName(*name, theory);
    if (objection == Message::None) return InsertDeclarationWithBehaviour(*name, number, root);
    gEngineHost.showError(objection);
  }
}

}  // namespace

std::span<const SpecialNameEntry> SpecialNames() { return kSpecialNames; }

const SpecialNameEntry* FindSpecialName(Predefined number) {
  const SpecialNameEntry* entry =
      std::ranges::find(kSpecialNames, number, &SpecialNameEntry::number);
  return entry == std::end(kSpecialNames) ? nullptr : entry;
}

std::vector<Predefined> PredefinedNumbersOfText(std::string_view text) {
  std::vector<Predefined> numbers;
  for (const SpecialNameEntry& entry : kSpecialNames)
    if (entry.text == text) numbers.push_back(entry.number);
  return numbers;
}

std::string_view PredefinedNameText(Predefined number) {
  const SpecialNameEntry* entry = FindSpecialName(number);
  return entry ? entry->text : kUserNameWord;
}

void SyncDeclarationClassPopup(Term declaration) {
  if (const SpecialNameEntry* entry = FindSpecialName(NumberOfDeclaration(declaration)))
    ClassOfDeclaration(declaration) = entry->nameClass;
}

void SetDeclarationBehaviour(Term declaration, Predefined number) {
  if (number >= None) NumberOfDeclaration(declaration) = number;
  SyncDeclarationClassPopup(declaration);
}

Term DeclarePredefinedName(Term theory, Predefined number) {
  return InsertDeclarationWithBehaviour(PredefinedNameText(number), number, theory);
}

Term FindPredefinedDeclaration(Predefined number) {
  for (Term theory = CurrentTheory(); theory; theory = Parent(theory))
    if (Term declaration = FindInTheory(theory, number)) return declaration;
  return nullptr;
}

Term PredefinedNameTerm(Predefined number) {
  Term declaration = FindPredefinedDeclaration(number);
  return NewVariableReference(declaration ? declaration : AskToDeclarePredefinedName(number));
}
