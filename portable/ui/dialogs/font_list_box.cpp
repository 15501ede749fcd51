/*
 * Fills a list box with the installed font families, one item for each position in the order of
 * names. The position is the only link between an item and its family, so the count, the selection
 * and the painter must all use that same order.
 */
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/ports/fonts.h"

namespace {

constexpr BoxPoint kTextInset{2, 1};

void DrawFontListItem(oListBox& list, int position) {
  const platform::Family* family = FamilyAtNameOrder(position);
  if (!family) return;
  // Only the face is replaced, so each name keeps the size of the dialog font.
  FontSpec spec = GetFontSpec(oGuiFont());
  // In its own characters, the name of a symbol font could not be read.
  if (family->charset != platform::Charset::Symbol && family->hasLetters) spec.face = family->face;
  const FontId font = FindFontForSpec(spec);
  // The ascent of the dialog font serves all items, which puts every name on the same baseline
  // whatever its own font measures.
  const int ascent = FontMetricsInto(oGuiFont(), list.scale).ascent;
  list.drawString(family->face, font, list.bounds.left + kTextInset.x,
                  list.bounds.top + kTextInset.y + ascent);
}

}  // namespace

oListBox& NewFontListBox(int id, std::string_view selectedFace) {
  const int lineHeight = FontMetricsInto(oGuiFont(), gDisplayMetrics.physScale).height;
  return NewDlgListBox(id, FamilyCount(), NameOrderOfFace(selectedFace),
                       lineHeight + 2 * kTextInset.y, DrawFontListItem);
}
