// What is visible goes to the host, into the display lists, or both.
#include "VHLR/printing/GContextVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/DrawDebugModes.h"
#include "pictor/draw/GOutput.h"
#include "pictor/draw/GView.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

// Elements on the host

void GContextVhlr::drawElementOwnerBegin(GContextElementInfo* info) {
  // An element stays open on the host between calls, so a run of lines of one element shares one
  // node: owners A, A, B send begin A, end A, begin B. The last one stays open until
  // drawElementOwnerEnd.
  if (m_crElementOwner) {
    if (info && info->elementId == m_crElementOwner->elementId) return;
    m_host->drawElementNodeEnd(GElementRenderNode(m_crElementOwner));
    if (!info) return;
  }
  m_crElementOwner = info;
  m_host->drawElementNodeBegin(GElementRenderNode(m_crElementOwner));
}

void GContextVhlr::drawElementOwnerEnd() {
  if (!m_crElementOwner) return;
  m_host->drawElementNodeEnd(GElementRenderNode(m_crElementOwner));
  m_crElementOwner = nullptr;
}

// Lines

GLineWidthRenderNode GContextVhlr::createLineWidthNode(float width) const {
  // Under the debug mode the current node is the starting point and its other fields are kept;
  // otherwise they have their defaults. The width is replaced either way.
  GLineWidthRenderNode node =
      DebugModes::AllowThinLinesInPrinting.isSet() ? getLineWidthNode() : GLineWidthRenderNode();
  node.header |= RC_LINES;
  node.width = width;
  return node;
}

void GContextVhlr::drawLineOwner(GLineAttrVhlr* attr, uint32_t color, Arr<double[3]> const& points,
                                 double const params[2]) {
  // This holds for a point as well: it must bring two points, although drawLineOnHost draws only
  // the first.
  if (points.size() < 2) return;
  if (getRestoreData()) return A_WARN(8, "Invalid context operation.");
  if (getDrawData()) drawLineOnHost(*attr, color, points, params);
  if (!getStoreData()) return;

  if (!getDrawLines()) A_WARN(8, "Invalid call of drawLineOwner.");
  if (GContextVhlrViewportObjList* const list = getListOfElement(*attr->m_elementAttr, getDrawLines()))
    list->addLine(attr, color, points, params);
}

void GContextVhlr::drawLineOnHost(GLineAttrVhlr const& attr, uint32_t color, Arr<double[3]> const& points,
                                  double const params[2]) {
  // m_xyzs2 is a scratch array shared with drawRegionOnHost, and each of the two clears it after
  // use.
  pageToLocal(points, &m_xyzs2);
  // The element comes before the object is pushed: this call may end the node of the previous
  // element, which must not happen inside the new object.
  drawElementOwnerBegin(attr.m_elementAttr->m_elementInfo.get());
  m_host->pushRenderObject(attr.m_object);
  m_host->drawColorNode(GColorRenderNode(color & COLOR_MASK));
  m_host->drawLineWidthNode(createLineWidthNode(attr.m_width));

  // Sent even when the line has no pattern, so that the default replaces the pattern of the line
  // before.
  GLinePatternRenderNode pattern;
  if (attr.m_pattern) {
    pattern.id = attr.m_pattern->m_code;
    pattern.dashes = attr.m_pattern->m_dashes;
  }
  m_host->drawLinePatternNode(pattern);

  if (attr.getLineType() == VhlrLinePoint) {
    m_host->output()->drawPoint(m_xyzs2[0]);
  } else {
    m_host->output()->drawPolyline(m_xyzs2, params, GOutput::g_params, /*filled=*/false);
  }
  m_xyzs2.clear();
  m_host->popRenderObject();
}

// Regions

void GContextVhlr::drawRegionOwner(GPolymeshAttrVhlr* attr, uint32_t color, Arr<int> const& counts,
                                   Arr<double[3]> const& points, Arr<double[2]> const& uvs) {
  if (getRestoreData()) return A_WARN(8, "Invalid context operation.");
  if (getDrawData()) drawRegionOnHost(*attr, color, counts, points);
  if (!getStoreData()) return;

  // A region with PF_KEEP_BACKGROUND goes to the list of the line pass even when it arrives in the
  // polygon pass.
  bool const isOfLinePass = (attr->m_flags & GPolymeshAttrVhlr::PF_KEEP_BACKGROUND) || getDrawLines();
  GContextVhlrViewportObjList* const list = getListOfElement(*attr->m_elementAttr, isOfLinePass);
  if (!list) return;
  if (getGView()->getProjectionMethod() != ProjectionPerspective || uvs.size() != points.size())
    return list->addRegion(attr, color, counts, points, uvs);

  // They were divided by the weights of their points when the mesh came in.
  m_uvs.clear();
  // Each coordinate is converted with the point of the same index, which is why the sizes had to
  // be equal above.
  for (int i = 0; i < uvs.size(); ++i)
    m_uvs.append(UV(pageToLocal(uvs[i][0], points[i]), pageToLocal(uvs[i][1], points[i])));
  list->addRegion(attr, color, counts, points, m_uvs);
  m_uvs.clear();
}

void GContextVhlr::drawRegionOnHost(GPolymeshAttrVhlr const& attr, uint32_t color, Arr<int> const& counts,
                                    Arr<double[3]> const& points) {
  drawElementOwnerBegin(attr.m_elementAttr->m_elementInfo.get());
  m_host->drawColorNode(GColorRenderNode(color & COLOR_MASK));
  pageToLocal(points, &m_xyzs2);
  m_host->output()->drawRegion(counts, m_xyzs2);
  m_xyzs2.clear();
}

// The layer comes from the element's own flags, without the tag bits, and not from the viewport
// being drawn. The list is created on first use. replayList finds it again only if
// getSiftLayerForList gives the same layer.
GContextVhlrViewportObjList* GContextVhlr::getListOfElement(GElementAttrVhlr const& attr, bool lines) {
  GContextViewportInfo const* const info = getViewportInfo();
  return getObjList(info->viewportId, extSiftLayer(SiftLayer(attr.m_siftFlags & ~TAG_LAYERS), lines), lines,
                    /*create=*/true);
}
