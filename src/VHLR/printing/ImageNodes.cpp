// Images are drawn by the host. Here their rectangles hide what is behind them.
#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GProcessorVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/GImage.h"
#include "pictor/draw/GOutput.h"
#include "pictor/draw/GView.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

// The platform places the images of these layers by another type.
static constexpr uint32_t OTHER_TYPE_LAYERS = 0x18C0;
static constexpr ObjectType OTHER_TYPE = 2;
static constexpr ObjectType USUAL_TYPE = 3;

GRenderResults GContextVhlr::drawImageNode(GImageRenderNode const& node) {
  if (getExport() && !getRestoreData()) return GRenderOk;
  drawObjRenderNodeBegin(node);
  drawImageNodeImpl(node);
  drawObjRenderNodeEnd(node);
  return GRenderOk;
}

// The corners as they lie in the model. A mirrored image is turned round.
static void findCorners(GContextImageDrawInfo const& info, Arr<double[3]>& corners) {
  XYZ const halfU = XYZ(info.u) * (info.width / 2);
  XYZ const halfV = XYZ(info.v) * (info.height / 2);
  XYZ inOrder[] = {-halfU - halfV, halfU - halfV, halfU + halfV, halfV - halfU};
  bool isMirrored = false;
  double scale = 1;
  if (!info.trf.isConformal(&isMirrored, &scale)) A_WARN(8, "Image transformation is incorrect.");
  if (isMirrored) std::reverse(std::begin(inOrder), std::end(inOrder));
  corners.resize(4);
  for (int i = 0; i < 4; ++i) info.trf.transformPoint(inOrder[i], corners[i]);
}

GRenderResults GContextVhlr::drawImageNodeImpl(GImageRenderNode const& node) {
  ++m_imageCount;
  m_host->drawImageNode(node);
  if (m_disableTriangles || !m_processor || !node.object) return GRenderOk;

  ObjectType const type = getSiftFlags() & SiftLayer(OTHER_TYPE_LAYERS) ? OTHER_TYPE : USUAL_TYPE;
  GContextImageDrawInfo const info(static_cast<GImage const&>(*node.object), getViewportInfo()->mfcView, type,
                                   getGView()->getViewportRotation());
  if (!info.hasImage) return GRenderOk;
  findCorners(info, m_xyzs);

  // Opaque, in the colour of the viewport.
  uint32_t& color = m_crInfo.colorNode().color;
  uint32_t const ownColor = color & COLOR_MASK;
  color = getCommAttrNode().data[1] & COLOR_MASK;
  RefPtr<GPolymeshAttrVhlr> const attr = createPolymeshAttr();
  attr->m_flags |= GPolymeshAttrVhlr::PF_IMAGE;
  color = ownColor;

  for (double(&corner)[3] : m_xyzs) localToPage(corner, corner);
  m_processor->addPolygon(attr.get(), &m_xyzs, /*uvs=*/nullptr);
  m_xyzs.clear();
  return GRenderOk;
}

// Bitmaps hide nothing.

void GContextVhlr::drawBitmap(GContextBitmapDrawInfo const& info) { m_host->output()->drawBitmap(info); }
