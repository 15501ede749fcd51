// Ports whose drawing leaves the program, and among them the port that records a picture.
#pragma once

#include <memory>
#include <optional>

#include "platform/metafile/metafile.h"
#include "portable/ui/ports/native_port.h"

class oPostScriptPort;

class oOutputPort : public oNativePort {
 public:
  explicit oOutputPort(int portScale = gDisplayMetrics.physScale);
  ~oOutputPort() override;

  // A port for a piece of PostScript that goes with this port's drawing, which is no document of
  // its own. It lasts until closePostScript, which answers its text, or until the next is opened.
  // Neither is called yet.
  oPostScriptPort& openPostScript(const BoxRect& box, BoxPoint offset, int portScale, int rotation);
  std::string closePostScript();

 private:
  struct Embedding;
  std::unique_ptr<Embedding> embedding_;
};

// The comment at the start of each of the program's pictures.
struct PictureHeader {
  platform::Size viewport;  // in screen pixels
  platform::Size size;      // in the picture's units
  int resolution = 0;       // of those units, to the inch
};

// The last one that makes sense.
std::optional<PictureHeader> FindPictureHeader(const platform::Metafile& metafile);
std::string EncodePictureHeader(PictureHeader header);

using platform::MetafilePicture;

// Set while pictures are made that must not ask for a size of their own.
extern bool gOmitPictureViewport;

class oPictPort : public oOutputPort {
 public:
  oPictPort(const BoxRect& box, int kind, int ascent, int resolution);

  platform::Canvas* canvas() override { return &recorder_.canvas(); }

  // Adds a comment to the picture; false when it is too long.
  bool escape(std::string_view bytes);
  MetafilePicture closePicture();

  int pictureKind;  // for the creator's own use

 private:
  platform::MetafileRecorder recorder_;
};

// A resolution of 0 is the screen's.
std::unique_ptr<oPictPort> NewPictPort(const BoxRect& box, int kind, int ascent, int resolution);
