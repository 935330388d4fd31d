// What a draw context is told about viewports, passes and elements.
#pragma once

#include "pictor/draw/GDrawProvider.h"
#include "pictor/draw/RenderNodes.h"
#include "pictor/nodes/GLod.h"

class ViewDisplayMgr {
 public:
  explicit ViewDisplayMgr(int displayStyle = 0) : m_displayStyle(displayStyle) {}
  int getDisplayStyle_() const { return m_displayStyle; }  // 3, 4, 6 and 8 draw the background

 private:
  int m_displayStyle;
};

struct GContextViewportInfo {
  ElementId viewportId;
  int viewportNumber = 0;
  SiftLayer siftFlags = SiftNone;  // the one layer that is drawn
  GView const* view = nullptr;     // must live until the context is destroyed
  RefPtr<GDrawProvider> drawProvider;
  ViewDisplayMgr const* displayMgr = nullptr;
  Arr<double[2]> cropPolygon;   // on the page; fewer than three points: none
  uint32_t color = 0x00FFFFFF;  // the background
  MFCView* mfcView = nullptr;
};

struct GContextViewportPassInfo {
  ElementId viewportId;
  SiftLayer siftFlags = SiftNone;
  int kind = 0;
  CRect rect;
  GContextViewportInfo const* viewport = nullptr;  // must live until the next pass begins
};

// The element to which drawn things belong. Two infos stand for one element when both the id and the view are equal.
class GContextElementInfo : public Counted {
 public:
  ElementId elementId;
  GRep const* gRep = nullptr;
  DBView const* dbView = nullptr;
  bool passThrough = false;
};

struct GElementRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_ELEMENT, 4, RC_DRAWN);
  RefPtr<GContextElementInfo> info;
  explicit GElementRenderNode(RefPtr<GContextElementInfo> info) : GRenderNode(HEADER), info(std::move(info)) {}
};
static_assert(GElementRenderNode::HEADER == 0x7841F);  // hosts know it

struct GViewportPassRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_VIEWPORT_PASS, 4, RC_DRAWN);
  GContextViewportPassInfo info;
  explicit GViewportPassRenderNode(GContextViewportPassInfo const& info) : GRenderNode(HEADER), info(info) {}
};

struct GViewportRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_VIEWPORT, 4, RC_DRAWN);
  GContextViewportInfo info;
  explicit GViewportRenderNode(GContextViewportInfo const& info) : GRenderNode(HEADER), info(info) {}
};

// How finely to draw, and the place of the instance that is being drawn.
struct GGeomContext {
  GLod lod;
  Trf const* localTrf = nullptr;  // null: none
};
