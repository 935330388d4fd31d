// What each kind of node draws.
//
// Hidden-line removal rests on three rules. Parameters of a polyline are spread evenly over its points, since trimmed curves
// are cut by them. Edges and the facets of faces use the same boundary points, or neighbouring faces would hide their own
// edges. Separate polylines of one object have parameter ranges that don't touch, or they would be joined.
#include <array>
#include <optional>

#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/GPolyCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/FillingLines.h"
#include "pictor/draw/GContext.h"
#include "pictor/draw/GImage.h"
#include "pictor/draw/GView.h"
#include "pictor/draw/MeshSilhouettes.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "pictor/nodes/GPoint.h"
#include "pictor/nodes/GPolyMesh.h"
#include "pictor/nodes/brep/EdgePntsAtLod.h"
#include "pictor/nodes/brep/GFace.h"

namespace {

constexpr float VERTEX_TOL = 3e-5f;

// The output of a context, behind the transform of the instance that is being drawn.
class Drawer {
 public:
  // The context must be a GContext, as the cast isn't checked. The transform belongs to the
  // context and may be null, which leaves coordinates as they are. The output may be null too, so
  // callers ask hasOutput before they draw.
  explicit Drawer(GRenderOutput* context)
      : m_context(static_cast<GContext*>(context)),
        m_output(context->output()),
        m_trf(m_context->getGeomContext()->localTrf) {}

  bool hasOutput() const { return m_output != nullptr; }
  GView const* getView() const { return m_context->getGView(); }
  Trf const* getTrf() const { return m_trf; }
  GLod const& getLod() const { return m_context->getGeomContext()->lod; }
  double getChordTol() const { return LODManager::findChordTol(getLod()); }

  // The points are copies, since place moves them.
  void drawLine(XYZ p0, XYZ p1, double from = 0, double to = 1) const {
    double const params[2] = {from, to};
    place(p0);
    place(p1);
    m_output->drawLine(p0, p1, params);
  }
  void drawPolyline(Arr<double[3]> pnts, double from = 0, double to = 1, bool filled = false) const {
    double const params[2] = {from, to};
    for (auto& pnt : pnts) place(pnt);
    m_output->drawPolyline(pnts, params, GOutput::g_params, filled);
  }
  void drawPoint(XYZ p) const {
    place(p);
    m_output->drawPoint(p);
  }
  void drawMesh(FacetedTopology const& mesh) const {
    // Without a transform the node's own mesh goes out uncopied. Otherwise a copy is moved,
    // because the node may be drawn again elsewhere.
    if (!m_trf) return m_output->drawPolymesh(&mesh);
    FacetedTopology placed = mesh;
    placed.transform(*m_trf);
    m_output->drawPolymesh(&placed);
  }
  void drawBitmap(GBitmap const& bitmap) const {
    if (!m_trf) return m_output->drawBitmap({&bitmap});
    XYZ anchor;
    bitmap.getCoord(anchor);
    place(anchor);
    GBitmap const placed(anchor);
    m_output->drawBitmap({&placed});
  }

 private:
  void place(double* p) const {
    if (m_trf) m_trf->transformPoint(p);
  }

  GContext* m_context;
  GOutput* m_output;
  Trf const* m_trf;
};

// Curves

void drawCurve(Drawer const& drawer, GCurve const& curve, double from, double to) {
  double range[2];
  if (curve.getGeomParamRange(range)) return;  // it goes on for ever
  // A line needs only its two ends, so it skips the tessellation.
  if (curve.curveType() == GCT_LINE) {
    XYZ ends[2];
    curve.getEnds(ends[0], ends[1]);
    return drawer.drawLine(ends[0], ends[1], from, to);
  }
  TessEpsCntrl const eps;
  int count = 0;
  // Fewer than two points make no line, and a single one would divide by zero below.
  if (curve.getNumTessPnts({drawer.getChordTol(), eps.getVertexEps(), eps.getTessAngleTol()}, &count) || count < 2)
    return;
  Arr<double[3]> pnts(count);
  // Five points lie at 0, 0.25, 0.5, 0.75 and 1 of the curve, which keeps the parameters evenly
  // spread.
  for (int i = 0; i < count; ++i) curve.evaluate(/*normalized=*/true, double(i) / (count - 1), pnts[i]);
  drawer.drawPolyline(pnts, from, to);
}

void drawCurveNode(Drawer const& drawer, GNode const& node, uint32_t) {
  drawCurve(drawer, static_cast<GCurve const&>(node), 0, 1);
}

void drawPolyCurveNode(Drawer const& drawer, GNode const& node, uint32_t) {
  GPolyCurve const& curves = static_cast<GPolyCurve const&>(node);
  // Curve 2 runs from 2 to 3 and touches its neighbours' ranges on purpose: the parts are to be
  // joined into one.
  for (int i = 0; i < curves.getNumCurves(); ++i) drawCurve(drawer, *curves.getCurve(i), i, i + 1);
}

void drawPolylineNode(Drawer const& drawer, GNode const& node, uint32_t) {
  GPolyLine const& polyline = static_cast<GPolyLine const&>(node);
  drawer.drawPolyline(polyline.getCoords(), 0, 1, polyline.m_filled);
}

void drawPointNode(Drawer const& drawer, GNode const& node, uint32_t) {
  drawer.drawPoint(static_cast<GPoint const&>(node).m_pnt);
}

void drawBitmapNode(Drawer const& drawer, GNode const& node, uint32_t) {
  drawer.drawBitmap(static_cast<GBitmap const&>(node));
}

// Meshes

void drawMeshNode(Drawer const& drawer, GNode const& node, uint32_t) {
  if (FacetedTopology const* mesh = static_cast<GPolyMesh const&>(node).getTopology()) drawer.drawMesh(*mesh);
}

// An instance is looked at from where its own coordinates put the viewer.
std::optional<SilhouetteViewInfo> getLocalView(Drawer const& drawer) {
  GView const* view = drawer.getView();
  if (!view) return std::nullopt;
  SilhouetteViewInfo info(*view, /*convexOnly=*/true);
  if (!drawer.getTrf()) return info;
  // The transform takes the instance to the model, so the viewer needs its inverse. A transform
  // without an inverse gives no view.
  Trf back = *drawer.getTrf();
  if (back.invert()) return std::nullopt;
  back.transformPoint(info.eyePoint);
  // A direction ignores the translation, but a scale changes its length, hence the new unit length
  // afterwards.
  back.transformVector(info.viewDir);
  (void)info.viewDir.unit();
  if (info.projectionMethod != ProjectionPerspective) info.eyePoint = XYZ();
  return info;
}

void drawMeshEdges(Drawer const& drawer, GNode const& node, uint32_t kind) {
  std::optional<SilhouetteViewInfo> const view = getLocalView(drawer);
  XYZ towards;
  // In perspective the calculator gets the place of the eye, otherwise the direction of view.
  if (view) towards = view->projectionMethod == ProjectionPerspective ? view->eyePoint : view->viewDir;
  // Unlike drawFaceSilhouettes this goes on without a view, as a parallel one, so that boundary
  // edges can still be drawn.
  ProjectionMethodType const method = view ? view->projectionMethod : ProjectionParallel;
  FacetedTopolSilhouettesCalculator const edges(static_cast<GPolyMesh const&>(node).getTopology(), method, towards,
                                                VERTEX_TOL);
  // Inner edges are walked only for the kind that draws them.
  bool const wantsInner = kind == RK_MESH_INTERNAL_EDGES;
  for (FacetedTopolBoundaryOrSilhouetteEdgeIterator it(edges, wantsInner); !it.isDone(); it.increment()) {
    // The boundary is asked first: an edge that is both boundary and silhouette counts as
    // boundary, so it is drawn for one kind only.
    uint32_t const edgeKind = it.isBoundary()     ? RK_MESH_BOUNDARY
                              : it.isSilhouette() ? RK_MESH_SILHOUETTES
                                                  : RK_MESH_INTERNAL_EDGES;
    XYZ p0, p1;
    if (edgeKind == kind && it.getData(p0, p1)) drawer.drawLine(p0, p1);
  }
}

// Faces

void drawFace(Drawer const& drawer, GNode const& node, uint32_t) {
  GFace const& face = static_cast<GFace const&>(node);
  FacetCntrl cntrl;
  cntrl.m_tolerance = LODManager::findFacetTol(drawer.getLod());
  if (drawer.getLod().isForPaper()) {
    // The same level sets the number of edge points in drawFaceEdge, so that facets and edges meet
    // in the same boundary points.
    cntrl.m_useLod = cntrl.m_usePixelScale = true;
    cntrl.m_lod = drawer.getLod().getLevel();
    cntrl.m_maxAngle = PI;  // only that they hide what is behind them matters, not their shape
    cntrl.m_minTriangleAngle = 0;
  }
  Owner<FacetedTopology> mesh = FacetedTopology::createFacetedTopology(FacetedTopology::FT_UVS);
  bool usedSeidel = false;
  // Here true means success, unlike the calls that return an Err, where zero does.
  if (!face.facet(cntrl, mesh, &usedSeidel, nullptr) || !mesh) return;
  if (face.isFlagSet(GF_TWO_SIDED)) mesh->setAdmitsBackFacets(true);
  drawer.drawMesh(*mesh);
}

void drawFaceSilhouettes(Drawer const& drawer, GNode const& node, uint32_t) {
  std::optional<SilhouetteViewInfo> view = getLocalView(drawer);
  if (!view) return;
  view->capToTessTol = true;  // as the faces next to them, which would cover coarser chords
  OwnerArr<GPolyLine> polylines;
  static_cast<GFace const&>(node).computeSilhouetteEdges(*view, &polylines, nullptr, nullptr, nullptr, nullptr);
  // The polylines get 0 to 1, 2 to 3, 4 to 5; the gaps keep them from being joined.
  for (int i = 0; i < polylines.size(); ++i) drawer.drawPolyline(polylines[i]->getCoords(), 2 * i, 2 * i + 1);
}

void drawFaceEdge(Drawer const& drawer, GNode const& node, uint32_t) {
  GEdge const& edge = static_cast<GEdge const&>(node);
  // An edge has points for each of its two sides. Those of the preferred face are drawn.
  int const side = edge.isPreferredFace(edge.getFace(0)) ? 0 : 1;
  // On paper the level decides how many points are used, and getPntAtLod finds the edge point for
  // each index; elsewhere every point of the edge is taken. One point that can't be read drops the
  // whole edge.
  Arr<double[3]> pnts(drawer.getLod().isForPaper() ? countPntsAtLod(edge, drawer.getLod().getLevel()) : edge.numPnts());
  for (int i = 0; i < pnts.size(); ++i)
    if (edge.getEdgePntXyz(getPntAtLod(edge, i, pnts.size()), side, pnts[i])) return;
  drawer.drawPolyline(pnts);
}

void drawFaceFilling(Drawer const& drawer, GNode const& node, uint32_t) {
  GFace const& face = static_cast<GFace const&>(node);
  GFilling const* filling = face.getFilling();
  if (!filling) return;
  int count = 0;
  auto const drawNext = [&](Arr<double[3]> const& pnts) {
    // Counted through all families, not anew in each: the fourth line gets 6 to 7 whichever family
    // it is in.
    int const from = 2 * count++;
    if (pnts.size() == 2) return drawer.drawLine(pnts[0], pnts[1], from, from + 1);
    drawer.drawPolyline(pnts, from, from + 1);
  };

  Trf paperToModel, back;
  // Without a view the pattern keeps the default transform.
  if (GView const* view = drawer.getView()) {
    paperToModel = view->getViewToModel();
    paperToModel.scaleLeft(view->getScale());
  }
  // The filling is computed in the face's own coordinates, and the drawer applies the instance's
  // transform to the finished lines. Its inverse is therefore put in here, or the pattern would be
  // moved twice.
  if (drawer.getTrf() && !drawer.getTrf()->getInverse(&back)) Trf::concatTrf(back, paperToModel, &paperToModel);
  Arr<OwnerArr<GNode>> families;
  // Lines stored with the filling take precedence; the pattern is converted only when there are
  // none.
  if (!filling->getFillingLines().empty()) {
    families.resize(1);
    for (GFilling::Line const& line : filling->getFillingLines())
      appendLineOnFace(face, line.a, line.b, drawer.getChordTol(), families[0]);
  } else if (convertModelFillingToLines(*filling, drawer.getChordTol(), paperToModel, families)) {
    return;  // no pattern
  }
  for (OwnerArr<GNode> const& lines : families)
    for (int i = 0; i < lines.size(); ++i) {
      // Whatever isn't a polyline is taken for a curve, and only its two ends are used. A producer
      // of filling lines must therefore hand out bent ones as polylines.
      if (lines[i]->getGNodeType() == GNT_POLYLINE) {
        drawNext(static_cast<GPolyLine const*>(lines[i])->getCoords());
      } else {
        Arr<double[3]> ends(2);
        static_cast<GCurve const*>(lines[i])->getEnds(ends[0], ends[1]);
        drawNext(ends);
      }
    }
}

// Fits a typed drawing function to the signature of the table. DRAW casts the object without a
// check, so each kind in the table must be paired with the function for its type of node.
template <void (*DRAW)(Drawer const&, GNode const&, uint32_t)>
void drawObject(GRenderNode const& node, GRenderOutput* context) {
  GNode const* object = static_cast<GObjRenderNode const&>(node).object;
  Drawer const drawer(context);
  // The kind is passed on because drawMeshEdges serves several kinds.
  if (object && drawer.hasOutput()) DRAW(drawer, *object, node.getKind());
}

void drawTrimmedCurve(GRenderNode const& node, GRenderOutput* context) {
  // The header is compared before the cast, since a plain object node has no t0 and t1. Such a
  // node gets its whole curve drawn.
  if (node.header != GTrimmedCurveRenderNode::HEADER) return drawObject<drawCurveNode>(node, context);
  auto const& trimmed = static_cast<GTrimmedCurveRenderNode const&>(node);
  double const range[2] = {trimmed.t0, trimmed.t1};
  Drawer const drawer(context);
  if (!trimmed.object || !drawer.hasOutput()) return;
  // Trimming changes the curve, so it is done on a copy and the object itself stays whole.
  Owner<GCurve> const part = static_cast<GCurve const*>(trimmed.object)->copy();
  // The piece keeps its place in the whole curve: trimmed to 0.25 and 0.5 it is drawn with these
  // parameters, not with 0 to 1. If trimming fails nothing is drawn.
  if (!part->trim(/*normalized=*/true, range)) drawCurve(drawer, *part, range[0], range[1]);
}

void drawNothing(GRenderNode const&, GRenderOutput*) {}

}

// Indexed by the kind of a render node. It is filled at compile time, so it is ready before any
// constructor of a global object runs.
constinit std::array<GDrawDataFn, RK_COUNT> const g_GRenderNode_getDrawData = [] {
  std::array<GDrawDataFn, RK_COUNT> table;
  // Every entry gets a function first, so a kind that isn't set below draws nothing instead of
  // calling a null pointer.
  table.fill(drawNothing);
  for (RenderKind const kind : {RK_CURVE, RK_CURVE_25, RK_CURVE_26}) table[kind] = drawObject<drawCurveNode>;
  table[RK_TRIMMED_CURVE] = drawTrimmedCurve;
  table[RK_POLYLINE] = drawObject<drawPolylineNode>;
  table[RK_BITMAP] = drawObject<drawBitmapNode>;
  table[RK_POLYMESH] = drawObject<drawMeshNode>;
  // One function for three kinds; it picks its edges by the kind of the node.
  for (RenderKind const kind : {RK_MESH_SILHOUETTES, RK_MESH_BOUNDARY, RK_MESH_INTERNAL_EDGES})
    table[kind] = drawObject<drawMeshEdges>;
  table[RK_FACE] = drawObject<drawFace>;
  table[RK_FACE_SILHOUETTES] = drawObject<drawFaceSilhouettes>;
  table[RK_FACE_EDGE] = drawObject<drawFaceEdge>;
  table[RK_FACE_FILLING] = drawObject<drawFaceFilling>;
  table[RK_POINT] = drawObject<drawPointNode>;
  table[RK_POLYCURVE] = drawObject<drawPolyCurveNode>;
  return table;
}();
