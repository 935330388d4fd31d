// Draws node trees into a context, as a host does.
#pragma once

#include "pictor/draw/GContext.h"

struct GElementStyle {
  uint32_t lineColor = 0, faceColor = 0x00FFFFFF;
  float width = 1;
  int32_t pattern = -1;
  Arr<double> dashes;
  int32_t styleWord = -1;
  uint32_t styleFlags = 0;
};

struct GDrawnElement {
  ElementId id;
  GRep const* rep = nullptr;
  SiftLayer layer = SiftModelDefault;
  Trf trf;
  GElementStyle style;
  bool passThrough = false;
};

// Each viewport gets a pass for polygons and then one for lines. In each, every object has the same entity number: what is
// found in one pass is looked up by it in the other, and in later runs.
class GTreeDrawer {
 public:
  // rect: what is drawn of the page, in its dots. The rectangle counts downwards: {0, 0, w, h} is the page from (0, -h) to
  // (w, 0). The context gets all points in model coordinates; `GView::getLocalToPage` takes them to the page.
  void draw(GContext& context, Arr<GContextViewportInfo> const& viewports, CRect const& rect,
            Arr<GDrawnElement> const& elements);

 private:
  void drawLayer(GContext& context, GContextViewportInfo const& viewport, SiftLayer layer, SiftLayer pass,
                 Arr<GDrawnElement> const& elements);
};
