// Editing in the container's window: the notebook, the menus and the tools move there and back.
#include <algorithm>

#include "interchange/embedding/server_object.h"
#include "notebook/file_view.h"
#include "portable/ui/application.h"
#include "portable/ui/menus.h"
#include "portable/ui/window.h"

namespace {

using platform::Show;

constexpr char16_t kActiveObjectName[] = u"QV Object";

// The File menu stays the container's. The program's other popups follow in their own order: Edit
// and Notebook; Compute, Graph and Examples; Help.
constexpr int kFirstSharedPopup = 1;
// Six popups after File, so the main menu must hold at least seven, or the loop in AssembleMenus
// would run past its end.
constexpr int kPopupsInGroup[] = {2, 3, 1};

platform::Window* ToolbarWindow() {
  for (oWindow* window : gPaneList.objects())
    if (window->flags & WindowFlags::kStrip) return window->nativeWindow();
  return nullptr;
}

// Null: into the program's own frame. Built anew, they would lose their names and places.
void MoveToolbars(platform::Window* parent) {
  platform::Window* strip = ToolbarWindow();
  if (!strip) return;
  strip->setParent(parent);
  strip->show(Show::Normal);
}

// There is one palette and one strip for all objects.
CQVObj* ObjectInNeedOfTools() {
  for (const oWindow* window : gPaneList.objects())
    if (window->embeddedObject && window->embeddedObject->m_fUIActive)
      return window->embeddedObject;
  return nullptr;
}

// It has scroll bars only while it is not active in place.
void RefreshScrollBars(FileView* view) {
  if (view) view->resizeBy({});
}

HRESULT HatchWindowOf(CQVObj& object, platform::Window*& window) {
  window = object.m_pHatch ? &object.m_pHatch->window() : nullptr;
  return window ? S_OK : E_FAIL;
}

}  // namespace

// Climbs through three states: active at the site, visible in the container, active with menus and
// tools. A state already reached is skipped, so a second call merely gives the notebook the focus
// again. If the window can't be shown, the first state is undone as well.
bool CQVObj::DoInPlaceActivate() {
  if (!m_pIClientSite || !view() || (!m_fInPlaceActive && !EnterSite())) return false;
  if (!m_fInPlaceVisible && !ShowInContainer()) {
    m_inPlaceObject.InPlaceDeactivate();
    return false;
  }
  // The flag is set before the container is called, so a call that comes back in here doesn't
  // announce the object twice.
  if (!std::exchange(m_fUIActive, true)) {
    m_pIInPlaceSite->OnUIActivate();
    if (m_pIFrame) m_pIFrame->SetActiveObject(&m_activeObject, kActiveObjectName);
    if (m_pIUIWindow) m_pIUIWindow->SetActiveObject(&m_activeObject, kActiveObjectName);
    AddFrameLevelUI();
  }
  m_activeObject.OnFrameWindowActivate(true);
  return true;
}

bool CQVObj::EnterSite() {
  const Counted<IOleInPlaceSite> site = Query<IOleInPlaceSite>(m_pIClientSite.get());
  // Compared with S_OK itself, because a container refuses with S_FALSE, which would count as
  // success.
  if (!site || site->CanInPlaceActivate() != S_OK) return false;
  m_pIInPlaceSite = site;
  site->OnInPlaceActivate();
  m_fInPlaceActive = true;
  return true;
}

bool CQVObj::ShowInContainer() {
  platform::Window* container = nullptr;
  InPlaceContext context;
  // A container may set the extent while it works out the place.
  const DisplayScale scale = m_scale;
  if (Failed(m_pIInPlaceSite->GetWindow(container)) || !container ||
      Failed(m_pIInPlaceSite->GetWindowContext(context)))
    return false;
  m_scale = scale;
  // From here on SetObjectRects also zooms the notebook, should the container call it during the
  // steps below.
  m_fInPlaceVisible = true;
  m_pIFrame = context.frame;
  m_pIUIWindow = context.document;
  m_rcPos = context.position;

  m_hwndDoc->setTitle({});
  // The hatch window enters the container and the notebook enters the hatch window before zoom and
  // size are set, as setRects places the child within its parent. The hatch window is shown after
  // that, when it has its place.
  m_pHatch->window().setParent(container);
  m_pHatch->setNotifyWindow(m_hwndDoc->nativeWindow());
  m_pHatch->setChild(m_hwndDoc);
  ZoomNotebook(m_scale);
  m_pHatch->setRects(context.position, context.clip);
  RefreshScrollBars(view());
  m_pHatch->window().show(Show::Normal);
  m_hwndDoc->nativeWindow()->show(Show::Normal);
  m_pIClientSite->ShowObject();
  return true;
}

void CQVObj::ZoomNotebook(const DisplayScale& scale) {
  if (m_hwndDoc) m_hwndDoc->nativeWindow()->setZoom(scale.x, scale.y);
}

void CQVObj::AddFrameLevelUI() {
  if (m_pIFrame) {
    AssembleMenus();
    // If the container gave no menus, AssembleMenus has left both the shared menu and its
    // description empty, and these are what is passed.
    m_pIFrame->SetMenu(m_hmenuShared, m_oleMenu, m_hwndDoc->nativeWindow());
  }
  TakeTools();
}

void CQVObj::TakeTools() {
  oMainFrame().dockBandsAt(m_pHatch->window().parent());
  platform::Window* frame = nullptr;
  // The request succeeds only when there is a frame, so m_pIFrame is not null in the second call.
  // Without the space the strip stays where it is.
  if (Succeeded(RequestToolbarSpace()) && Succeeded(m_pIFrame->GetWindow(frame)))
    MoveToolbars(frame);
}

HRESULT CQVObj::RequestToolbarSpace() {
  if (m_pIUIWindow) m_pIUIWindow->SetBorderSpace(nullptr);
  if (!m_pIFrame) return E_FAIL;
  const platform::Window* strip = ToolbarWindow();
  const BORDERWIDTHS widths{.top = strip ? strip->outerBox().height() : 0};
  // Space is wanted along the top only, as high as the strip, or 0 without one. When the frame
  // refuses, the null below gives up the claim.
  const HRESULT result = m_pIFrame->RequestBorderSpace(widths);
  m_pIFrame->SetBorderSpace(Failed(result) ? nullptr : &widths);
  return Failed(result) ? result : S_OK;
}

// Merges the program's popups into the container's menu. The six widths alternate: the container
// fills 0, 2 and 4, the object 1, 3 and 5. If the container brings one popup in each of its
// groups, the program's land at 1 and 2, at 4, 5 and 6, and at 8, and the widths become 1, 2, 1,
// 3, 1, 1.
void CQVObj::AssembleMenus() {
  // A document window that becomes active again comes here a second time, and the popups of the
  // first time must be out before the positions are recorded anew.
  RemoveMenus();
  const auto shared = std::make_shared<platform::Menu>();
  OLEMENUGROUPWIDTHS widths{};
  if (Failed(m_pIFrame->InsertMenus(*shared, widths))) return;

  auto popup = gMainMenu->items.begin() + kFirstSharedPopup;
  int position = 0;
  for (int group = 0; const int count : kPopupsInGroup) {
    // The container's number is held to the items that are left, so that the insertion below can't
    // go past the end.
    const int containers = std::clamp<int>(widths[group], 0, shared->items.size() - position);
    widths[group++] = containers;
    widths[group++] = count;
    position += containers;
    for (const auto end = popup + count; popup != end; ++popup) {
      oEnableMenuTree(*popup->popup, true);
      shared->items.insert(shared->items.begin() + position, *popup);
      m_menuPositions.push_back(position++);
    }
  }
  m_hmenuShared = shared;
  m_oleMenu = {widths};
}

void CQVObj::RemoveMenus() {
  m_oleMenu = {};
  const std::shared_ptr<platform::Menu> shared = std::exchange(m_hmenuShared, nullptr);
  if (!shared) return;
  // From the last to the first, so that taking one out doesn't shift those still to come. A
  // position beyond the end is passed over, in case the container has shortened the menu.
  for (; !m_menuPositions.empty(); m_menuPositions.pop_back()) {
    const int position = m_menuPositions.back();
    if (position < std::ssize(shared->items)) shared->items.erase(shared->items.begin() + position);
  }
  m_pIFrame->RemoveMenus(*shared);
}

void CQVObj::DeactivateUI() {
  // An object whose interface is not active but which still has a frame goes on, since
  // OnDocWindowActivate may have named it to that frame.
  if (!std::exchange(m_fUIActive, false) && !m_pIFrame) return;
  if (m_pIUIWindow) m_pIUIWindow->SetActiveObject(nullptr, {});
  if (m_pIFrame) m_pIFrame->SetActiveObject(nullptr, {});
  if (m_pIInPlaceSite) m_pIInPlaceSite->OnUIDeactivate(false);
}

void CQVObj::DoInPlaceHide() {
  // Nothing to undo when the notebook was not shown in the container, or when this has run
  // already.
  if (!std::exchange(m_fInPlaceVisible, false)) return;
  ZoomNotebook({});
  // The hatch window lets go of the notebook first, so later sizes no longer reach it. The
  // notebook then becomes a window of its own again, with the title that ShowInContainer emptied.
  m_pHatch->setChild(nullptr);
  m_pHatch->window().setParent(nullptr);
  if (m_hwndDoc) {
    m_hwndDoc->nativeWindow()->setParent(nullptr);
    m_hwndDoc->nativeWindow()->show(Show::Normal);
    m_hwndDoc->fitToClient();
    view()->updateTitle();
  }
  // Must come before m_pIFrame is cleared, because RemoveMenus calls the frame without a check.
  RemoveMenus();
  oMainFrame().dockBandsAt(nullptr);
  MoveToolbars(nullptr);
  // The strip is back in the program's frame now, so another object that is still active can claim
  // it for its own container.
  if (CQVObj* other = ObjectInNeedOfTools()) other->TakeTools();
  m_pIFrame = nullptr;
  m_pIUIWindow = nullptr;
  SendOnDataChange();
}

bool CQVObj::OnContentResized() {
  if (!gApplication.embedding || !view()) return false;
  const platform::Size wanted = m_scale.applyTo(GetContentExtent());
  // An equal size ends the matter here; otherwise the container's answer to one request could lead
  // to the next.
  if (!m_fInPlaceActive || wanted == m_hwndDoc->nativeWindow()->outerBox().size()) return false;
  // The container may release its last reference during the call, and members are used after it.
  const Counted<CQVObj> alive = this;
  // Only the size is new. The container decides and answers through SetObjectRects, which stores
  // the rectangle granted.
  m_pIInPlaceSite->OnPosRectChange(platform::Rect::at(m_rcPos.topLeft(), wanted));
  platform::Post({platform::EventKind::Timer, &m_laterDataChange});
  return true;
}

HRESULT CQVIOleInPlaceObject::GetWindow(platform::Window*& window) {
  return HatchWindowOf(m_obj, window);
}

HRESULT CQVIOleInPlaceObject::InPlaceDeactivate() {
  // Clearing the flag first makes a repeated call, even one from within the steps below, return at
  // once.
  if (!std::exchange(m_obj.m_fInPlaceActive, false)) return S_OK;
  const Counted<CQVObj> alive = &m_obj;
  m_obj.DeactivateUI();
  m_obj.DoInPlaceHide();
  // Only now, with the flag cleared and the window back outside, does the view get its scroll bars
  // again.
  RefreshScrollBars(m_obj.view());
  // The member is emptied before the site is called, so nothing reached from that call finds the
  // old site.
  std::exchange(m_obj.m_pIInPlaceSite, nullptr)->OnInPlaceDeactivate();
  return S_OK;
}

HRESULT CQVIOleInPlaceObject::UIDeactivate() {
  m_obj.DeactivateUI();
  return S_OK;
}

HRESULT CQVIOleInPlaceObject::SetObjectRects(const platform::Rect& position,
                                             const platform::Rect& clip) {
  // Kept even while the notebook is not visible, since ShowInContainer applies it later. When
  // visible, the zoom is set before the rectangles, so that the child is fitted at its new scale.
  m_obj.m_scale = DisplayScale::between(m_obj.m_sizeContent, position.size());
  if (m_obj.m_fInPlaceVisible) m_obj.ZoomNotebook(m_obj.m_scale);
  if (m_obj.m_pHatch) m_obj.m_pHatch->setRects(position, clip);
  m_obj.m_rcPos = position;
  return S_OK;
}

HRESULT CQVIOleInPlaceActiveObject::GetWindow(platform::Window*& window) {
  return HatchWindowOf(m_obj, window);
}

HRESULT CQVIOleInPlaceActiveObject::OnFrameWindowActivate(bool active) {
  if (active && m_obj.GetDocWindow()) m_obj.GetDocWindow()->activateWindow();
  return S_OK;
}

HRESULT CQVIOleInPlaceActiveObject::OnDocWindowActivate(bool active) {
  // There is a frame only between ShowInContainer and DoInPlaceHide; outside that time there is
  // nobody to tell.
  if (!m_obj.m_pIFrame) return S_OK;
  m_obj.m_pIFrame->SetActiveObject(active ? this : nullptr, active ? kActiveObjectName : u"");
  // Another document may have put its own menus and tools in the frame meanwhile, so they are
  // built and requested again.
  if (active) m_obj.AddFrameLevelUI();
  return S_OK;
}

HRESULT CQVIOleInPlaceActiveObject::ResizeBorder(const platform::Rect&) {
  if (m_obj.m_pIFrame) m_obj.m_pIFrame->SetBorderSpace(nullptr);
  if (m_obj.m_pIUIWindow) m_obj.m_pIUIWindow->SetBorderSpace(nullptr);
  return S_OK;
}
