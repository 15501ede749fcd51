// Reads the files of resources/tours/.
#include <algorithm>
#include <sstream>

#include "examples/step_dialog.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/dialogs/key_caps.h"
#include "portable/ui/resource_line.h"

namespace {

using platform::ControlKind;
using platform::ControlTemplate;

constexpr std::string_view kFolder = "tours/";
constexpr platform::Size kContinueSize{42, 12};

namespace TourString {
enum : int { StepCaption = 2900, Cancel = 2901 };
}

platform::Point ReadPoint(ResourceLine& line) {
  return {line.requireNumber(), line.requireNumber()};
}

platform::Size ReadSize(ResourceLine& line) { return {line.requireNumber(), line.requireNumber()}; }

platform::Rect ReadBox(ResourceLine& line) {
  const platform::Point corner = ReadPoint(line);
  return platform::Rect::at(corner, ReadSize(line));
}

void ReadLabelFlags(ResourceLine& line, ControlTemplate& label) {
  for (;;) {
    if (line.take("fixed"))
      label.fixedPitch = true;
    else if (line.take("bold"))
      label.bold = true;
    else if (line.take("centred"))
      label.centred = true;
    else
      return;
  }
}

class TourReader {
 public:
  std::vector<StepDialog> read(std::string_view text) && {
    for (const std::string_view source : oResourceLines(text)) {
      ResourceLine line(source);
      if (!line.atEnd()) readLine(line);
      if (!line.atEnd()) line.reject();
    }
    return std::move(steps_);
  }

 private:
  void readLine(ResourceLine& line) {
    if (line.take("tour"))
      title_ = line.requireText();
    else if (line.take("size"))
      size_ = ReadSize(line);
    else if (line.take("buttons"))
      readButtons(line);
    else if (line.take("step"))
      readStep(line);
    else if (!steps_.empty())
      readContent(line, steps_.back());
  }

  void readButtons(ResourceLine& line) {
    ControlTemplate onward{.kind = ControlKind::Button, .id = kOkButton, .isDefault = true};
    onward.box = platform::Rect::at(ReadPoint(line), kContinueSize);
    onward.text = line.requireText();
    const platform::Point corner = ReadPoint(line);
    buttons_ = {onward,
                {ControlKind::Button, kCancelButton,
                 platform::Rect::at(corner, {line.requireNumber(), kContinueSize.height}),
                 oLoadResString(TourString::Cancel)}};
  }

  void readStep(ResourceLine& line) {
    const int id = line.requireNumber();
    const std::optional<std::string> caption = line.text();
    StepDialog step = line.take("like") ? model(line) : StepDialog{};
    step.id = id;
    step.caption = caption.value_or(title_ + oLoadResString(TourString::StepCaption) +
                                    std::to_string(steps_.size() + 1));
    step.size = size_;
    step.buttons = buttons_;
    steps_.push_back(std::move(step));
  }

  // Only earlier dialogs can be models, so no two files wait for each other.
  StepDialog model(ResourceLine& line) const {
    const int id = line.requireNumber();
    std::vector<StepDialog> known = steps_;
    if (known.empty() || id < known.front().id)
      for (const ResourceFile& file : oResourceFilesIn(kFolder))
        if (file.bytes.find(oFormat("\nstep %d", id)) != file.bytes.npos)
          known = TourReader().read(file.bytes);
    const auto found = std::ranges::find(known, id, &StepDialog::id);
    if (found == known.end()) line.reject();
    return *found;
  }

  static void readContent(ResourceLine& line, StepDialog& step) {
    if (line.take("picture")) {
      step.pictures.push_back(
          {line.requireNumber(), ReadPoint(line),
           line.take("clear") ? PictureFlags::kOnBackground : PictureFlags::kFramed});
    } else if (line.take("keys")) {
      readKeys(line, step);
    } else if (line.take("view")) {
      step.contents.push_back({.kind = ControlKind::Drawing, .box = ReadBox(line)});
    } else if (line.take("label")) {
      step.contents.push_back({.box = ReadBox(line), .text = line.requireText()});
      ReadLabelFlags(line, step.contents.back());
    } else if (!step.contents.empty()) {
      step.contents.back().text += ' ' + line.requireText();
      ReadLabelFlags(line, step.contents.back());
    }
  }

  // A key cap has a rounded edge of its own, so it never gets a frame.
  static void readKeys(ResourceLine& line, StepDialog& step) {
    platform::Point corner = ReadPoint(line);
    const int pitch = line.requireNumber();
    std::istringstream labels(line.requireText());
    for (std::string label; labels >> label; corner.x += pitch) {
      const int cap = KeyCapPicture(label);
      if (cap == 0) line.reject();
      step.pictures.push_back({cap, corner, PictureFlags::kOnBackground});
    }
  }

  std::string title_;
  platform::Size size_;
  std::vector<ControlTemplate> buttons_;
  std::vector<StepDialog> steps_;
};

}  // namespace

std::vector<StepDialog> LoadStepDialogs(std::string_view tour) {
  const std::string path = std::string(kFolder).append(tour) + ".txt";
  return TourReader().read(ResourceBlock::load(path).text());
}
