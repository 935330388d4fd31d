// An exported view has the nodes of its things, trimmed to what was found visible of them. Parts for which there is no
// such node are drawn.
#include <optional>

#include "VHLR/printing/GContextVhlr.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

using ExportObj = GContextVhlrViewportExportObj;
using Obj = GContextVhlrViewportObj;

// Nodes with their attributes

void GContextVhlr::exportLineAttrNode(GContextVhlrViewportObjListContext const& state) {
  GContextVhlrViewportColor color;
  color.m_color = state.m_color;
  color.draw(*this);
  GContextVhlrViewportLineWidth width;
  width.m_lineWidth = state.m_lineWidth;
  width.draw(*this);
  GContextVhlrViewportLinePattern pattern;
  pattern.m_code = state.m_patternCode;
  pattern.m_dashes = state.m_dashes;
  pattern.draw(*this);
}

void GContextVhlr::exportMeshAttrNode(GContextVhlrViewportObjListContext const& state) {
  GContextVhlrViewportColor color;
  color.m_color = state.m_color;
  color.draw(*this);
}

void GContextVhlr::exportGeomNode(GGeomRenderNode const& node, ExportObj const& obj) {
  if (node.header & RC_LINES) {
    exportLineAttrNode(obj);
  } else if (node.header & RC_TRIANGLES) {
    exportMeshAttrNode(obj);
  } else {
    A_WARN(8, "Invalid type of geom node in Vhlr.");
  }
  m_host->drawGeomNode(node);
}

void GContextVhlr::exportPolyNode(ExportObj const& obj) {
  switch (obj.m_obj->getType()) {
    case Obj::VOT_LINE:
    case Obj::VOT_POLYLINE:
    case Obj::VOT_POINT:
      exportLineAttrNode(obj);
      return obj.m_obj->draw(*this);
    case Obj::VOT_REGION:
      exportMeshAttrNode(obj);
      return obj.m_obj->draw(*this);
    default:
      return;
  }
}

// Curves, edges and polylines

// Whether the whole object is visible. Ends that are nearly its own become them.
static bool snapToEnds(double (&params)[2]) {
  bool const startsWhole = almostEqual(params[0], 0);
  bool const endsWhole = almostEqual(params[1], 1);
  if (startsWhole) params[0] = 0;
  if (endsWhole) params[1] = 1;
  return startsWhole && endsWhole;
}

void GContextVhlr::exportCurveNode(GCurveRenderNode const& node, ExportObj const& obj) {
  double params[2];
  if (!getCurveEnds(*obj.m_obj, params)) return exportPolyNode(obj);
  if (snapToEnds(params)) return exportGeomNode(node, obj);
  GTrimmedCurveRenderNode trimmed(node.object, node.layer);
  trimmed.t0 = params[0];
  trimmed.t1 = params[1];
  exportGeomNode(trimmed, obj);
}

void GContextVhlr::exportEdgeNode(GFaceEdgeRenderNode const& node, ExportObj const& obj) {
  double params[2];
  if (!getCurveEnds(*obj.m_obj, params)) {
    A_WARN(8, "Unable to create edge node.");
    return exportPolyNode(obj);
  }
  if (snapToEnds(params)) return exportGeomNode(node, obj);
  GTrimmedFaceEdgeRenderNode trimmed(node.object, node.layer);
  trimmed.header |= node.header & RF_EDGE_KEPT;
  trimmed.t0 = params[0];
  trimmed.t1 = params[1];
  exportGeomNode(trimmed, obj);
}

void GContextVhlr::exportPolylineNode(GPolylineRenderNode const& node, ExportObj const& obj) {
  double params[2];
  if (!getCurveEnds(*obj.m_obj, params)) return exportPolyNode(obj);
  if (snapToEnds(params)) return exportGeomNode(node, obj);
  GTrimmedPolylineRenderNode trimmed(node.object, node.layer);
  if (obj.m_obj->getType() == Obj::VOT_LINE) {
    auto const& line = static_cast<GContextVhlrViewportLine const&>(*obj.m_obj);
    pageToLocal(line.m_p0, trimmed.points.extend());
    pageToLocal(line.m_p1, trimmed.points.extend());
  } else {
    pageToLocal(static_cast<GContextVhlrViewportPolyline const&>(*obj.m_obj).m_points, &trimmed.points);
  }
  exportGeomNode(trimmed, obj);
}

void GContextVhlr::exportPointNode(GPointRenderNode const& node, ExportObj const& obj) {
  if (obj.m_obj->getType() == Obj::VOT_POINT) return exportGeomNode(node, obj);
  A_WARN(8, "Unable to create point node.");
  exportPolyNode(obj);
}

// Meshes

// Nothing when the part isn't a line.
template <class Trimmed>
static std::optional<Trimmed> trimToLine(GContextVhlr const& context, GGeomRenderNode const& node, Obj const& obj) {
  if (obj.getType() != Obj::VOT_LINE) return {};
  auto const& line = static_cast<GContextVhlrViewportLine const&>(obj);
  Trimmed trimmed(node.object, node.layer);
  context.pageToLocal(line.m_p0, trimmed.p0);
  context.pageToLocal(line.m_p1, trimmed.p1);
  return trimmed;
}

void GContextVhlr::exportPolymeshBoundaryNode(GPolymeshBoundaryRenderNode const& node, ExportObj const& obj) {
  if (auto const trimmed = trimToLine<GTrimmedPolymeshBoundaryRenderNode>(*this, node, *obj.m_obj))
    return exportGeomNode(*trimmed, obj);
  A_WARN(8, "Unable to create polymesh boundary node.");
  exportPolyNode(obj);
}

void GContextVhlr::exportPolymeshInternalEdgesNode(GPolymeshInternalEdgesRenderNode const& node, ExportObj const& obj) {
  if (auto const trimmed = trimToLine<GTrimmedPolymeshInternalEdgesRenderNode>(*this, node, *obj.m_obj))
    return exportGeomNode(*trimmed, obj);
  A_WARN(8, "Unable to create internal polymesh edges node.");
  exportPolyNode(obj);
}

void GContextVhlr::exportPolymeshSilhouettesNode(GPolymeshSilhouettesRenderNode const& node, ExportObj const& obj) {
  if (auto const trimmed = trimToLine<GTrimmedPolymeshSilhouettesRenderNode>(*this, node, *obj.m_obj))
    return exportGeomNode(*trimmed, obj);
  A_WARN(8, "Unable to create polymesh silhouettes node.");
  exportPolyNode(obj);
}

// Nothing when the part isn't a region.
template <class Trimmed>
static std::optional<Trimmed> trimToRegion(GContextVhlr const& context, GGeomRenderNode const& node, Obj const& obj) {
  if (obj.getType() != Obj::VOT_REGION) return {};
  auto const& region = static_cast<GContextVhlrViewportRegion const&>(obj);
  Trimmed trimmed(node.object, node.layer);
  trimmed.counts = region.m_counts;
  context.pageToLocal(region.m_points, &trimmed.points);
  if constexpr (requires { trimmed.uvs; }) trimmed.uvs = region.m_uvs;
  return trimmed;
}

void GContextVhlr::exportPolymeshNode(GPolymeshRenderNode const& node, ExportObj const& obj) {
  if (auto const trimmed = trimToRegion<GTrimmedPolymeshRenderNode>(*this, node, *obj.m_obj))
    return exportGeomNode(*trimmed, obj);
  A_WARN(8, "Unable to create polymesh node.");
  exportPolyNode(obj);
}

// Faces have materials and fillings of their own: they go without attributes.

void GContextVhlr::exportFaceNode(GFaceRenderNode const& node, ExportObj const& obj) {
  if (auto const trimmed = trimToRegion<GTrimmedFaceRenderNode>(*this, node, *obj.m_obj)) {
    m_host->drawGeomNode(*trimmed);
    return;
  }
  A_WARN(8, "Unable to create face node.");
  exportPolyNode(obj);
}

void GContextVhlr::exportFaceFillingNode(GFaceFillingRenderNode const& node, ExportObj const& obj) {
  if (auto trimmed = trimToRegion<GTrimmedFaceFillingRenderNode>(*this, node, *obj.m_obj)) {
    trimmed->header |= node.header & RF_FILLING_KEPT;
    m_host->drawGeomNode(*trimmed);
    return;
  }
  Obj::Type const type = Obj::Type(obj.m_obj->getType());
  if (type != Obj::VOT_LINE && type != Obj::VOT_POLYLINE) A_WARN(8, "Unable to create face filling node.");
  exportPolyNode(obj);
}
