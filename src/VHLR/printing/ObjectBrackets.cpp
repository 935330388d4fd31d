// Around each object: what the attributes of its lines and faces take over from it.
#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/shared/FacingViewer.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/brep/GFace.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

void GContextVhlr::drawObjRenderNodeBegin(GObjRenderNode const& node) {
  if (!node.object) return;
  pushRenderObject(node.object);
  switch (node.getKind()) {
    case RK_CURVE:
    case RK_TRIMMED_CURVE:
    case RK_POLYLINE:
    case RK_POINT:
    case RK_CURVE_25:
    case RK_CURVE_26:
    case RK_POLYCURVE:
      return drawCurveBegin(node.object);
    case RK_BITMAP:
      return drawBitmapBegin();
    case RK_IMAGE:
      return drawImageBegin();
    case RK_TEXT:
    case RK_RICH_TEXT:
      return drawTextBegin();
    case RK_POLYMESH:
    case RK_MESH_SILHOUETTES:
    case RK_MESH_BOUNDARY:
    case RK_MESH_INTERNAL_EDGES:
      return drawPolymeshBegin();
    case RK_FACE_SILHOUETTES:
      return drawFaceSilhouetteBegin();
    case RK_FACE_EDGE:
      return drawEdgeBegin(static_cast<GEdge const*>(node.object));
    case RK_FACE_FILLING:
      return drawFaceFillingBegin();
    case RK_TAG_GROUP:
      return drawTagBegin(node.layer);
    case RK_FACE_GROUP:
      return drawFaceBegin(static_cast<GFace const*>(node.object));
    default:
      return;
  }
}

void GContextVhlr::drawObjRenderNodeEnd(GObjRenderNode const& node) {
  if (!node.object) return;
  switch (node.getKind()) {
    case RK_CURVE:
    case RK_TRIMMED_CURVE:
    case RK_POLYLINE:
    case RK_POINT:
    case RK_CURVE_25:
    case RK_CURVE_26:
    case RK_POLYCURVE:
      drawCurveEnd();
      break;
    case RK_BITMAP:
      drawBitmapEnd();
      break;
    case RK_IMAGE:
      drawImageEnd();
      break;
    case RK_TEXT:
    case RK_RICH_TEXT:
      drawTextEnd();
      break;
    case RK_POLYMESH:
    case RK_MESH_SILHOUETTES:
    case RK_MESH_BOUNDARY:
    case RK_MESH_INTERNAL_EDGES:
      drawPolymeshEnd();
      break;
    case RK_FACE_SILHOUETTES:
      drawFaceSilhouetteEnd();
      break;
    case RK_FACE_EDGE:
      drawEdgeEnd();
      break;
    case RK_FACE_FILLING:
      drawFaceFillingEnd();
      break;
    case RK_TAG_GROUP:
      drawTagEnd();
      break;
    case RK_FACE_GROUP:
      drawFaceEnd();
      break;
    default:
      break;
  }
  popRenderObject();
}

int64_t GContextVhlr::findCrFaceId() const {
  int64_t const layer = m_crElementAttr ? m_crElementAttr->m_siftFlags : 0;
  return layer << 32 | uint32_t(getNumEnt());
}

void GContextVhlr::beginInnerNode() {
  if (m_curveDepth != 0) A_WARN(8, "Invalid inner node.");
  ++m_curveDepth;
}

// Curves and edges

void GContextVhlr::drawCurveBegin(GNode const* node) {
  GNodeType const type = node->getGNodeType();
  m_crLineType = type == GNT_POINT || type == GNT_KIND42 ? VhlrLinePoint : VhlrLineCurve;
  if (++m_curveDepth == 1) m_curvePieceIndex = 0;
}

void GContextVhlr::drawCurveEnd() {
  --m_curveDepth;
  m_crLineType = VhlrLineCurve;
}

static bool isHorizon(GEdge const* edge, GView const& view, Trf const* place) {
  Trf eyeTrf = view.getModelToView(), viewRotation = view.getViewToModel();
  Trf back = place ? *place : Trf();
  if (place && !back.invert()) {
    Trf::concatTrf(eyeTrf, *place, &eyeTrf);
    Trf::concatTrf(back, viewRotation, &viewRotation);
  }
  bool const isPerspective = view.getProjectionMethod() == ProjectionPerspective;
  return countFacesNotFacingViewerAtEdgeParam(edge, eyeTrf, viewRotation, 0.5, isPerspective) == 1;
}

void GContextVhlr::drawEdgeBegin(GEdge const* edge) {
  ++m_curveDepth;
  m_crEdge = edge;
  m_crLineType = VhlrLineEdge;
  m_curvePieceIndex = 0;
  m_horizon = isHorizon(edge, *getGView(), getGeomContext()->localTrf);
}

void GContextVhlr::drawEdgeEnd() {
  --m_curveDepth;
  m_crEdge = nullptr;
  m_crLineType = VhlrLineCurve;
  m_horizon = false;
}

// Faces and meshes

void GContextVhlr::drawFaceBegin(GFace const* face) {
  beginInnerNode();
  m_crFace = face;
  m_crFaceId = findCrFaceId();
  m_curvePieceIndex = 0;
  // The filling is exported in the face's place, which only hides.
  if (getExport() && m_drawPass == 0 && face->getFilling()) m_forceTransparent = true;
}

void GContextVhlr::drawFaceEnd() {
  --m_curveDepth;
  m_crFace = nullptr;
  m_crFaceId = 0;
  m_forceTransparent = false;
}

void GContextVhlr::drawFaceFillingBegin() { m_crLineType = VhlrLineFaceFilling; }
void GContextVhlr::drawFaceFillingEnd() {
  m_crLineType = VhlrLineCurve;
  m_crLineAttr = nullptr;
}

void GContextVhlr::drawFaceSilhouetteBegin() {
  m_crLineType = VhlrLineSilhouette;
  m_horizon = true;
}
void GContextVhlr::drawFaceSilhouetteEnd() {
  m_crLineType = VhlrLineCurve;
  m_horizon = false;
}

void GContextVhlr::drawPolymeshBegin() {
  beginInnerNode();
  m_crLineType = VhlrLinePolymesh;
  m_crFaceId = findCrFaceId();
  m_curvePieceIndex = 0;
}
void GContextVhlr::drawPolymeshEnd() {
  m_crLineType = VhlrLineCurve;
  m_crFaceId = 0;
  m_crLineAttr = nullptr;
  --m_curveDepth;
}

// Images and text

void GContextVhlr::drawImageBegin() {
  beginInnerNode();
  m_crFaceId = findCrFaceId();
  ++m_curvePieceIndex;
}
void GContextVhlr::drawImageEnd() {
  --m_curveDepth;
  m_crFaceId = 0;
}

void GContextVhlr::drawBitmapBegin() {
  beginInnerNode();
  ++m_curvePieceIndex;
}
void GContextVhlr::drawBitmapEnd() { --m_curveDepth; }

void GContextVhlr::drawTextBegin() {
  beginInnerNode();
  ++m_curvePieceIndex;
}
void GContextVhlr::drawTextEnd() { --m_curveDepth; }

// Tags: the outermost one has an element attribute of its own.

void GContextVhlr::drawTagBegin(SiftLayer layer) {
  if (++m_groupDepth != 1 || !m_crElementAttr) return;
  m_outerElementAttr = m_crElementAttr;
  m_crElementAttr = new GElementAttrVhlr(*m_outerElementAttr);
  m_crElementAttr->m_siftFlags |= layer & TAG_LAYERS;
  m_crElementAttr->m_flags |= GElementAttrVhlr::EF_TAG;
}

void GContextVhlr::drawTagEnd() {
  if (m_groupDepth-- != 1 || !m_crElementAttr) return;
  m_crElementAttr = m_outerElementAttr;
  m_outerElementAttr = nullptr;
}
