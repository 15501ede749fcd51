// A picture of an expression carries that expression's code and its baseline in comments, so that
// it can come back from another program as something to edit.
#pragma once

#include <string_view>

#include "boxes/expr.h"
#include "interchange/pictures/picture.h"

// Records at gCopyPictureDpi, and leaves gPictureDpi at that.
OwnedPicture NewWinUfoFromExpr(const eExpr& expression, eExpr& box, const PortColor& background,
                               bool transparent);

// Never null: an empty row stands for no expression.
ExprPtr ExprOfWinUfo(const WinUfo* picture);
// Null when there is none that can be read.
ExprPtr FindExprInMetafile(const MetafilePicture* picture);
// What follows the pixels of a packed DIB. Null when nothing does; raises when it is damaged.
ExprPtr ExprFromDib(std::string_view dib);

void WriteExprComments(oPictPort& port, const eExpr& expression, int descent,
                       const PortColor& background, bool transparent);
// How far the picture reaches below its baseline, in its own units.
int FindDescent(const platform::Metafile& metafile);
inline int BoxDepthBelowBaseline(const eExpr& box) { return box.down(); }
