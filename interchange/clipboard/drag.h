// Dragging an expression into another program, as a picture. Nothing begins such a drag yet.
#pragma once

#include "interchange/com/data_object.h"
#include "portable/runtime/box_rect.h"

class eExpr;

enum : uint32_t { MK_LBUTTON = 1, MK_RBUTTON = 2 };

class IDropSource : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x121);

  // S_OK goes on; else DRAGDROP_S_DROP or DRAGDROP_S_CANCEL.
  virtual HRESULT QueryContinueDrag(bool escapePressed, uint32_t keyState) = 0;
  virtual HRESULT GiveFeedback(uint32_t effect) = 0;
};

// Keeps the caller's point where the pointer is, counted from the corner of the documents' area.
class CQVDropSource final : public CountedObject<IDropSource> {
 public:
  explicit CQVDropSource(BoxPoint& pointOut) : pointOut_(pointOut) {}

  HRESULT QueryContinueDrag(bool escapePressed, uint32_t keyState) override;
  HRESULT GiveFeedback(uint32_t) override { return DRAGDROP_S_USEDEFAULTCURSORS; }

 private:
  BoxPoint& pointOut_;
};

// While a mouse button is held. True when somebody took the picture; `point` is where it ended.
bool StartDragDrop(eExpr& box, BoxPoint& point);
