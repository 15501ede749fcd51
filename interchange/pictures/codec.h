// Pictures as printable text, for notebooks and the byte code of expressions.
//
//   picture = record* separator "9"
//   record  = separator type characters bytes separator data
//
// The two counts are compact integers. The data are plain or groups of five digits in base 85, with
// a separator after each 60 characters. A separator is a line break between two bars.
//
//   D  a packed DIB of 24 bits        1  the size in screen pixels
//   M  a metafile after its extents   2  black and white pixels of that size; only read
//   E  an enhanced one; only read     3  a PNG file of that size
#pragma once

#include <string_view>

#include "interchange/pictures/picture.h"

void WritePictureRecords(oOStream& out, std::string_view lineBreak, const WinUfo& picture,
                         PictureEncoding encoding = {});
// The first record that makes a picture counts. Raises DamagedNotebook when none does, and
// PngError.
OwnedPicture ReadPictureRecords(oIStream& in);

// Each word's bytes stand as they are stored, the lowest first, or swapped.
void WritePictureRecordBase85(oOStream& out, std::string_view separator, char type,
                              std::string_view data, bool swapped);
void WritePictureRecordRaw(oOStream& out, std::string_view separator, char type,
                           std::string_view data);
