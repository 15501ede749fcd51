#include "engine/terms/derivation.h"

#include <algorithm>
#include <utility>

#include "engine/names/declarations.h"
#include "engine/terms/options.h"
#include "engine/terms/payload.h"
#include "engine/terms/questions.h"
#include "engine/terms/selection_code.h"
#include "engine/terms/sources.h"
#include "portable/runtime/error.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"

namespace {

struct StepRow {
  DerivationCode code;
  int nameId;
  Keeps keeps = Keeps::Nothing;
};

constexpr StepRow kSteps[] = {
    {DerivationCode::Simplify, 152, Keeps::Value},
    {DerivationCode::Expand, 153, Keeps::Value},
    {DerivationCode::Transform, 154},
    {DerivationCode::Calculate, 155, Keeps::Value},
    {DerivationCode::MiniExpand, 156, Keeps::Value},
    {DerivationCode::Collect, 157, Keeps::Value},
    {DerivationCode::Factor, 158, Keeps::Value},
    {DerivationCode::Isolate, 159, Keeps::Truth},
    {DerivationCode::MoveOver, 160, Keeps::Truth},
    {DerivationCode::Commute, 161, Keeps::Value},
    {DerivationCode::TaylorSeries, 162},
    {DerivationCode::Apply, 163, Keeps::Truth},
    {DerivationCode::UnCalculate, 164, Keeps::Value},
    {DerivationCode::IntegrateByParts, 196, Keeps::Value},
    {DerivationCode::Substitute, 201},
    {DerivationCode::Take, 202},
    {DerivationCode::FactorNice, 167, Keeps::Value},
    {DerivationCode::FactorRootBase, 165, Keeps::Value},
    {DerivationCode::MultiplyByOne, 166, Keeps::Value},
    {DerivationCode::FactorOverReals, 168, Keeps::Value},
    {DerivationCode::Round, 169},
    {DerivationCode::RoundUp, 170},
    {DerivationCode::RoundDown, 171},
    {DerivationCode::RealPart, 172},
    {DerivationCode::ImaginaryPart, 173},
    {DerivationCode::CompleteSquare, 174, Keeps::Truth},
    {DerivationCode::IsolateEachFactor, 176, Keeps::Truth},
    {DerivationCode::SolveByNewton, 178, Keeps::Truth},
    {DerivationCode::LimitViaSubstitution, 180, Keeps::Value},
    {DerivationCode::LimitViaLHopital, 181, Keeps::Value},
    {DerivationCode::GrabLeftSide, 182},
    {DerivationCode::GrabRightSide, 183},
    {DerivationCode::GrabExpression, 184},
    {DerivationCode::GrabNextExpression, 184},
    {DerivationCode::FactorPair, 177},
    {DerivationCode::SystemToMatrix, 185},
    {DerivationCode::MatrixToSystem, 186},
    {DerivationCode::RowEchelon, 187},
    {DerivationCode::ReducedRowEchelon, 188},
    {DerivationCode::DeterminantViaRowReduction, 189},
    {DerivationCode::Eigenvalues, 190},
    {DerivationCode::Eigenvectors, 191},
    {DerivationCode::MatrixDiagonalization, 192},
    {DerivationCode::MatrixExponential, 193},
    {DerivationCode::IntegrateBySubstitution, 197, Keeps::Value},
    {DerivationCode::UnionList, 198},
    {DerivationCode::SortList, 199},
    {DerivationCode::TableToList, 200},
};
constexpr std::size_t kLongestStepNames = 44;
constexpr int kCodeMask = 0x3FF;
constexpr std::int32_t kEndOfName = 0;

const StepRow* RowOfStep(DerivationCode code) {
  const DerivationCode undragged{static_cast<int>(code) & kCodeMask};
  const auto row = std::ranges::find(kSteps, undragged, &StepRow::code);
  return row != std::end(kSteps) ? row : nullptr;
}

const char* NameOfStep(const DerivationStep& step) {
  const StepRow* row = RowOfStep(step.code);
  const char* name = row ? oLoadResString(row->nameId) : nullptr;
  return name ? name : "";
}

// The answers given so far, moved down and rid of their marker bit.
std::int32_t TakeDialogAnswers() {
  std::int32_t word = std::exchange(gDialogAnswers, kNoDialogAnswers);
  while (word != 0 && word % 2 == 0) word >>= 2;
  return word >> 1;
}

void RecordPathDown(Term body, Term subterm) {
  if (subterm != body) {
    RecordPathDown(body, Parent(subterm));
    AppendPathWord(IndexInParent(subterm));
  }
  AppendPathWord(TermShapeWord(subterm));
}

// ---- Files

constexpr int kEndOfChain = -1;
constexpr int kEndOfSteps = -2;
constexpr int kStaleMark = 1;
constexpr int kFailedMark = 2;
constexpr int kElsewhereMark = 4;

constexpr int kLastVersionWithoutAnswers = 160;
constexpr int kLastVersionWithoutShapes = 161;
constexpr int kAlwaysYes = 0x5555;
constexpr int kShortestOldPath = 4;

bool AtEndOfStep(oIStream& stream) {
  const int next = stream.readChar();
  stream.unreadChar(next);
  return next == '\n' || next == '}';
}

// The count comes from a file, so only the words that are really there take up memory.
PathWords ReadWords(oIStream& stream, int count) {
  PathWords words;
  for (int i = 0; i < count; ++i) {
    if (AtEndOfStep(stream)) oRaiseError(Message::DamagedNotebook);
    words.push_back(stream.readCompactInt());
  }
  return words;
}

// Old paths held indices only.
PathWords ReadOldPath(oIStream& stream, int count) {
  if (count < kShortestOldPath) return ReadWords(stream, count);
  PathWords words;
  for (int i = 0; i < count - 2 && !AtEndOfStep(stream) && (words.empty() || words.back() >= 0);
       ++i)
    words.insert(words.end(), {kUnknownShape, stream.readCompactInt()});
  while (!AtEndOfStep(stream)) words.push_back(stream.readCompactInt());
  return words;
}

DerivationStep ReadStep(int code, oIStream& stream, int fileVersion) {
  DerivationStep step{static_cast<DerivationCode>(code)};
  const int count = stream.readCompactInt();
  if (code < 0 || count < 0) oRaiseError(Message::DamagedNotebook);
  step.repeatSimplify = stream.readCompactInt();
  step.answers = kAlwaysYes;
  if (fileVersion > kLastVersionWithoutAnswers) {
    step.autoCasing = stream.readCompactInt();
    step.answers = stream.readCompactInt();
  }
  if (fileVersion > kLastVersionWithoutShapes) {
    step.words = ReadWords(stream, count);
    step.flag = stream.readCompactInt();
  } else {
    step.words = ReadOldPath(stream, count);
  }
  stream.skipPast('\n');
  return step;
}

}  // namespace

Keeps WhatStepKeeps(DerivationCode code) {
  const StepRow* row = RowOfStep(code);
  return row ? row->keeps : Keeps::Nothing;
}

std::span<DerivationStep> DerivationSteps(Term conclusion) {
  if (!Is(conclusion, Kind::Conclusion) || !DerivationChainOf(conclusion)) return {};
  return DerivationChainOf(conclusion)->steps;
}

bool PicksFactor(Term statement) {
  return std::ranges::any_of(DerivationSteps(statement), [](const DerivationStep& step) {
    return step.code == DerivationCode::IsolateEachFactor;
  });
}

void AppendDerivationStep(Term conclusion, DerivationStep step) {
  DerivationChain*& chain = DerivationChainOf(conclusion);
  if (!chain) chain = new DerivationChain;
  chain->steps.push_back(std::move(step));
}

void KeepDerivationSteps(Term conclusion, std::size_t count) {
  if (DerivationSteps(conclusion).size() > count)
    DerivationChainOf(conclusion)->steps.resize(count);
}

void FreeDerivationSteps(Term conclusion) noexcept {
  delete std::exchange(DerivationChainOf(conclusion), nullptr);
}

bool IsMadeElsewhere(Term conclusion) {
  return !DerivationSteps(conclusion).empty() && DerivationChainOf(conclusion)->madeElsewhere;
}

void SetMadeElsewhere(Term conclusion, bool on) {
  if (DerivationChain* chain = DerivationChainOf(conclusion)) chain->madeElsewhere = on;
}

std::set<std::string> NotedNames(Term conclusion) {
  std::set<std::string> names;
  if (DerivationSteps(conclusion).empty()) return names;
  std::string name;
  for (std::int32_t word : DerivationSteps(conclusion).front().words)
    if (word == kEndOfName)
      names.insert(std::exchange(name, {}));
    else
      name += static_cast<char>(word);
  return names;
}

void NoteNames(Term conclusion, const std::set<std::string>& names) {
  PathWords& words = DerivationSteps(conclusion).front().words;
  words.clear();
  for (const std::string& name : names) {
    words.insert(words.end(), name.begin(), name.end());
    words.push_back(kEndOfName);
  }
}

std::string DerivationStepNames(Term conclusion) {
  std::string text;
  for (const DerivationStep& step : DerivationSteps(conclusion)) {
    const std::string_view name = NameOfStep(step);
    if (name.empty()) continue;
    if (!text.empty()) text += ' ';
    if (text.size() + name.size() > kLongestStepNames) return text + "...";
    text += name;
  }
  return text;
}

std::int32_t TakeWord(StepWords& words) {
  if (words.empty()) oRaiseError(Message::CorruptDerivation);
  return std::exchange(words, words.subspan(1)).front();
}

void AppendPathWords(std::span<const std::int32_t> words) {
  gPathWords.insert(gPathWords.end(), words.begin(), words.end());
}

PathWords TakePathWords() { return std::exchange(gPathWords, {}); }

void RecordSelectionPath(Term statement, Term subterm, std::int32_t position) {
  if (!IsAssumptionOrConclusion(statement)) return;
  if (Encloses(StatementBody(statement), subterm))
    RecordPathDown(StatementBody(statement), subterm);
  position = NormalizeSelectionPosition(subterm, position);
  gPathWords.insert(gPathWords.end(), {kEndOfPath, position >> 16, position & 0xFFFF});
}

void RecordSourceIndex(Term conclusion, Term source) {
  if (!Is(conclusion, Kind::Conclusion)) return;
  RecordDependency(conclusion, source);
  AppendPathWord(source ? SourceIndex(conclusion, EnclosingStatement(source)) : -1);
}

void AttachDerivationStep(DerivationCode code, Term statement) {
  DerivationStep step{code,
                      gRepeatSimplify,
                      gAutoCasing,
                      TakeDialogAnswers(),
                      code == DerivationCode::RowEchelon,
                      TakePathWords()};
  if (Is(statement, Kind::Conclusion)) AppendDerivationStep(statement, std::move(step));
}

std::int32_t TermShapeWord(Term term) {
  return static_cast<char>(KindOf(term)) << 8 | (ChildCount(term) & 0xFF);
}

std::int32_t NormalizeSelectionPosition(Term term, std::int32_t position) {
  if (!IsPackedCode(position)) return position;
  if (Is(term, Kind::Matrix)) {
    const MatrixDims dims = GetMatrixDims(term);
    return position == (dims.rows << 8 | dims.columns) ? kSelectWhole : position;
  }
  if (!term || !IsNaryTerm(term)) return kSelectWhole;
  const bool all = FirstOfRangeCode(position) == 0 && EndOfRangeCode(position) == ChildCount(term);
  return all ? kSelectWhole : position;
}

void WriteDerivationSteps(oOStream& stream, Term conclusion) {
  for (const DerivationStep& step : DerivationSteps(conclusion)) {
    stream.writeCompactInt(static_cast<int>(step.code))
        .writeCompactInt(static_cast<int>(step.words.size()))
        .writeCompactInt(step.repeatSimplify)
        .writeCompactInt(step.autoCasing)
        .writeCompactInt(step.answers);
    for (std::int32_t word : step.words) stream.writeCompactInt(word);
    stream.writeCompactInt(step.flag).writeLine("}");
  }
  const int marks = (IsStale(conclusion) ? kStaleMark : 0) |
                    (HasFailed(conclusion) ? kFailedMark : 0) |
                    (IsMadeElsewhere(conclusion) ? kElsewhereMark : 0);
  stream.writeCompactInt(kEndOfSteps).writeCompactInt(marks).writeCompactInt(kEndOfChain);
}

void ReadDerivationSteps(Term conclusion, oIStream& stream, int fileVersion) {
  for (int code = stream.readCompactInt(); code != kEndOfSteps; code = stream.readCompactInt()) {
    if (code == kEndOfChain) return;
    AppendDerivationStep(conclusion, ReadStep(code, stream, fileVersion));
  }
  const int marks = stream.readCompactInt();
  if (marks & kStaleMark) SetStatementBit(conclusion, StatementBit::Stale);
  if (marks & kFailedMark) ConclusionError(conclusion) = Message::ErrorWhenSaved;
  SetMadeElsewhere(conclusion, marks & kElsewhereMark);
  stream.readCompactInt();
}
