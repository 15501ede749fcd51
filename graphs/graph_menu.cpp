#include "graphs/graph_menu.h"

#include <utility>

#include "graphs/export/graph_export.h"
#include "graphs/handling/graph_animation.h"
#include "graphs/making/graph_command.h"
#include "graphs/making/graph_macros.h"
#include "graphs/making/graph_root.h"
#include "notebook/notebook.h"

namespace {

constexpr std::pair<int, GraphType> kNewGraphItems[] = {
    {7425, GraphType::Linear},
    {7426, GraphType::Scatter},
    {7428, GraphType::Semilog},
    {7429, GraphType::SemilogX},
    {7430, GraphType::LogLog},
    {7432, GraphType::Polar},
    {7433, GraphType::ScatPolar},
    {7435, GraphType::Implicit},
    {7436, GraphType::Density},
    {7437, GraphType::Contour},
    {7439, GraphType::Parametric},
    {7440, GraphType::Field},
    {7681, GraphType::Illuminated},
    {7683, GraphType::Spherical},
    {7684, GraphType::Cylindrical},
    {7686, GraphType::ParametricThreeD},
    {7687, GraphType::ParametricSurface},
    {7688, GraphType::FieldThreeD},
    {7690, GraphType::Complex},
    {7937, GraphType::Scatter},
    {7939, GraphType::ScatSemilog},
    {7940, GraphType::ScatSemilogX},
    {7941, GraphType::ScatLogLog},
    {7942, GraphType::ScatPolar},
    {7944, GraphType::ScatThreeD},
};

// The menus for 2-D and 3-D graphs end alike. These are the places from the first such item on.
constexpr int kFirstAddItems[] = {7442, 7692};
constexpr std::pair<int, GraphMode> kAddItems[] = {
    {0, GraphMode::AddLine},     {1, GraphMode::AddSurface}, {2, GraphMode::AddContour},
    {3, GraphMode::AddImplicit}, {4, GraphMode::AddScatter}, {5, GraphMode::AddField},
    {7, GraphMode::AddAxes},     {8, GraphMode::AddGrids},   {9, GraphMode::AddTag},
};
constexpr int kBlankSlotsPlace = 11;

MenuAction MakingAction(int id, GraphMode mode, GraphType type = GraphType::None) {
  MenuAction action{id, [=] { GraphSelectedExpressions(mode, type); }};
  if (mode == GraphMode::AddImplicit) action.isEnabled = [] { return !gCurrentPrefs->blankSlots; };
  return action;
}

}  // namespace

MenuActions GraphMenuActions() {
  MenuActions actions{
      {5379, FindGraphRootCommand},
      {5889, DoGraphEquationSolutionsCommand},
      {5890, DoGraph1DInequalityCommand},
      {5892, DoGraph2DInequalityCommand},
      {5893, DoGraphInequalitySystemCommand},
      CodeAction(7173, Command::StartAnimating),
      CodeAction(7174, Command::StopAnimating),
      {8193, SaveAnimation},
      {8194, SaveAnimation},
      {8195, SaveAnimation},
      {8449, [] { ExportGraphPicture(PSVariant::Plain); }},
      {8450, [] { ExportGraphPicture(PSVariant::Illustrator); }},
      {8451, ExportGraphVrml},
      CodeAction(8705, Command::RedrawNow),
      ToggleAction(8706, &NotebookPrefs::alwaysRedraw),
      PreferenceDialogAction(8707, PrefGroup::GraphCreation),
      PreferenceDialogAction(8708, PrefGroup::GraphSaving),
      PreferenceDialogAction(8709, PrefGroup::GraphDrawing),
  };
  for (const auto& [id, type] : kNewGraphItems)
    actions.push_back(MakingAction(id, GraphMode::NewGraph, type));
  for (const int first : kFirstAddItems) {
    for (const auto& [place, mode] : kAddItems)
      actions.push_back(MakingAction(first + place, mode));
    actions.push_back(ToggleAction(first + kBlankSlotsPlace, &NotebookPrefs::blankSlots));
  }
  return actions;
}
