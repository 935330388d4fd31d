// An exported view has the nodes of its things, trimmed to what was found visible of them. Parts for which there is no
// such node are drawn.
#include <algorithm>
#include <optional>

#include "VHLR/printing/GContextVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/brep/GEdge.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

using ExportObj = GContextVhlrViewportExportObj;
using Obj = GContextVhlrViewportObj;

// Nodes with their attributes

void GContextVhlr::exportLineAttrNode(GContextVhlrViewportObjListContext const& state) {
  // The attributes are those stored with the part, not the ones in m_crInfo.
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

// The header decides which attributes precede the node: colour, width and pattern for lines, only
// the colour for triangles. A node that is neither is reported but still drawn, with whatever
// attributes the host has at that time.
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

// The fallback for parts that can't be expressed as a trimmed node. Types other than these four
// are left out without a warning.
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
  // Both ends are tested before either is changed, and each is snapped by itself. Parameters 0 and
  // 0.6 give false and lead to a trimmed node; 0 and 1 give true, and the callers send the node
  // whole.
  bool const startsWhole = almostEqual(params[0], 0);
  bool const endsWhole = almostEqual(params[1], 1);
  if (startsWhole) params[0] = 0;
  if (endsWhole) params[1] = 1;
  return startsWhole && endsWhole;
}

// Parts have parameters that run evenly on the page. In a perspective view they don't on the object: within a segment the
// weights of its ends tell where a place on the page lies.
template <class GetPoint>
static double toObjectParam(GContextVhlr& context, double t, int numSegments, GetPoint const& getPoint) {
  // With 4 segments, t = 0.6 gives 2.4: segment 2 and a share of 0.4. For t = 1 the clamp keeps
  // segment 3 with a share of 1, so that getPoint isn't asked for a point past the last one.
  int const segment = std::clamp(int(t * numSegments), 0, numSegments - 1);
  double const share = t * numSegments - segment;
  double sizes[2];  // of a unit, as it is seen there
  for (int const i : {0, 1}) {
    XYZ pnt;
    getPoint(segment + i, pnt);
    // getPoint answers in the coordinates of the object. If a local transformation is set, it has
    // to be applied before the size at that place is measured.
    if (Trf const* place = context.getGeomContext()->localTrf) place->transformPoint(pnt);
    sizes[i] = context.localToPage(1, pnt);
    // The weighting needs two positive sizes. Without them the parameter is returned unconverted;
    // with them the divisor below can't be zero.
    if (!(sizes[i] > 0)) return t;  // behind the eye
  }
  // If a unit measures 2 at the start and 1 at the end, the middle on the page gives 0.5 before
  // and 1 after, hence a third of the segment: the nearer half looks longer. Equal sizes leave the
  // share as it is. Shares of 0 and 1 stay exact, so snapped ends survive the conversion.
  double const before = share * sizes[1], after = (1 - share) * sizes[0];
  return (segment + before / (before + after)) / numSegments;
}

void GContextVhlr::exportCurveNode(GCurveRenderNode const& node, ExportObj const& obj) {
  double params[2];
  // A part without parameters can't trim the curve and is drawn as what it is. This is no reason
  // for a warning here, unlike for edges.
  if (!getCurveEnds(*obj.m_obj, params)) return exportPolyNode(obj);
  if (snapToEnds(params)) return exportGeomNode(node, obj);
  auto const& curve = static_cast<GCurve const&>(*node.object);
  // Only straight lines are converted, as a single segment between their two ends. Other types of
  // curves are trimmed at the parameters as they were found.
  if (getGView()->getProjectionMethod() == ProjectionPerspective && curve.curveType() == GCT_LINE)
    for (double& t : params)
      t = toObjectParam(*this, t, /*numSegments=*/1, [&](int i, XYZ& pnt) { curve.getEnd(i, pnt); });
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
  auto const& edge = static_cast<GEdge const&>(*node.object);
  // An edge with a single point has no segments, and toObjectParam would divide by zero.
  if (getGView()->getProjectionMethod() == ProjectionPerspective && edge.numPnts() > 1) {
    // The points are read from the side of the face that the edge prefers; side 1 is taken
    // whenever that isn't face 0.
    int const side = edge.isPreferredFace(edge.getFace(0)) ? 0 : 1;
    auto const getPoint = [&](int i, XYZ& pnt) { (void)edge.getEdgePntXyz(i, side, pnt); };
    // Each segment between neighbouring points takes an equal part of the parameter range,
    // whatever its length: 5 points make 4 segments of 0.25 each.
    for (double& t : params) t = toObjectParam(*this, t, edge.numPnts() - 1, getPoint);
  }
  GTrimmedFaceEdgeRenderNode trimmed(node.object, node.layer);
  // The trimmed node is made from the object and the layer alone, so flags that must survive are
  // copied over from the original.
  trimmed.header |= node.header & RF_EDGE_KEPT;
  trimmed.t0 = params[0];
  trimmed.t1 = params[1];
  exportGeomNode(trimmed, obj);
}

// Here the parameters serve only to recognise a polyline that is visible as a whole. A trimmed one
// carries its points, brought back from the page to local coordinates, and so needs no conversion
// for perspectives.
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
    // The cast relies on getCurveEnds having refused everything but lines and polylines.
    pageToLocal(static_cast<GContextVhlrViewportPolyline const&>(*obj.m_obj).m_points, &trimmed.points);
  }
  exportGeomNode(trimmed, obj);
}

// A point is visible or not, so there is nothing to trim and the original node is sent.
void GContextVhlr::exportPointNode(GPointRenderNode const& node, ExportObj const& obj) {
  if (obj.m_obj->getType() == Obj::VOT_POINT) return exportGeomNode(node, obj);
  A_WARN(8, "Unable to create point node.");
  exportPolyNode(obj);
}

// Meshes

// Nothing when the part isn't a line.
template <class Trimmed>
static std::optional<Trimmed> trimToLine(GContextVhlr const& context, GGeomRenderNode const& node, Obj const& obj) {
  // The type is checked before the cast below. The empty result makes the callers warn and fall
  // back on exportPolyNode.
  if (obj.getType() != Obj::VOT_LINE) return {};
  auto const& line = static_cast<GContextVhlrViewportLine const&>(obj);
  Trimmed trimmed(node.object, node.layer);
  context.pageToLocal(line.m_p0, trimmed.p0);
  context.pageToLocal(line.m_p1, trimmed.p1);
  return trimmed;
}

// Each visible piece becomes a node of its own that refers to the whole mesh and has the two ends
// of the piece in local coordinates. The internal edges and silhouettes below work in the same
// way.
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
  // The counts divide the points into runs. They are copied unchanged, which relies on pageToLocal
  // keeping the number and the order of the points.
  trimmed.counts = region.m_counts;
  context.pageToLocal(region.m_points, &trimmed.points);
  // Only some trimmed nodes have a member for surface parameters; for the others this line isn't
  // compiled.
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
  // The trimmed face skips exportGeomNode, which would send the stored colour first. The fallback
  // does send it, as a bare region has no face to take its looks from.
  if (auto const trimmed = trimToRegion<GTrimmedFaceRenderNode>(*this, node, *obj.m_obj)) {
    m_host->drawGeomNode(*trimmed);
    return;
  }
  A_WARN(8, "Unable to create face node.");
  exportPolyNode(obj);
}

void GContextVhlr::exportFaceFillingNode(GFaceFillingRenderNode const& node, ExportObj const& obj) {
  if (auto trimmed = trimToRegion<GTrimmedFaceFillingRenderNode>(*this, node, *obj.m_obj)) {
    // As with edges, the new node starts without the flags of the original.
    trimmed->header |= node.header & RF_FILLING_KEPT;
    m_host->drawGeomNode(*trimmed);
    return;
  }
  Obj::Type const type = Obj::Type(obj.m_obj->getType());
  // A filling may consist of lines as well as of regions. Lines and polylines are therefore
  // expected here and drawn without a warning; only other types are reported.
  if (type != Obj::VOT_LINE && type != Obj::VOT_POLYLINE) A_WARN(8, "Unable to create face filling node.");
  exportPolyNode(obj);
}
