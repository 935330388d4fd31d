#include "faceops/offsets/RepairPlanarOffsetLoop.h"

#include <algorithm>
#include <vector>

#include "basalt/Planar.h"
#include "faceops/offsets/AreaScan.h"
#include "faceops/offsets/OffsetPlanarFaceEdgeLoopGapTagHelper.h"
#include "faceops/offsets/SoundOffsetLoop.h"
#include "faceops/offsets/SweptStrips.h"
#include "faceops/offsets/TrimOffsetPlanarFaceCurveLoop.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

namespace {

constexpr int SIDE_KEY = 0, GAP_KEY = 1;

class PlanarOffsetLoopRepairer {
 public:
  explicit PlanarOffsetLoopRepairer(EdgeLoop const& loop)
      : m_loop(loop), m_face(*loop.getFace()), m_plane(static_cast<Plane const&>(*m_face.getSurface())) {}

  Err listSides(CurveLoop const& untrimmed, OffsetCurveOrigins const& origins);
  Err run(CurveLoop const& untrimmed, bool forSplit, Owner<CurveLoop>& offsetLoop, OffsetCurveOrigins& origins);

 private:
  bool isRight(SweptStrips const& strips, bool mayLeaveLess, Owner<CurveLoop>* offsetLoop) const;
  void restoreTags(CurveLoop const& loop, OffsetCurveOrigins* origins) const;
  struct Side {
    Edge const* m_edge;
    double m_distance;  // as it was asked for
    int m_tag;          // of the offset curve
  };
  Side const* findSide(int tag) const;

  EdgeLoop const& m_loop;
  Face const& m_face;
  Plane const& m_plane;
  LocalGeomGenerator m_generator;
  std::vector<Side> m_sides;
  CurveLoop m_edgeCurves{/*open=*/false};
  Arr<double> m_moves;  // of the edges, in the plane
};

}

Err repairPlanarOffsetLoop(EdgeLoop const& loop, CurveLoop const& untrimmed, OffsetCurveOrigins const& untrimmedOrigins,
                           bool forSplit, Owner<CurveLoop>& offsetLoop, OffsetCurveOrigins& origins) {
  PlanarOffsetLoopRepairer repairer(loop);
  if (repairer.listSides(untrimmed, untrimmedOrigins)) return ERR_FAILURE;
  return repairer.run(untrimmed, forSplit, offsetLoop, origins);
}

// Offset ellipses and splines run on past the edge.
static void boundBesideEdge(GCurve const& edge, GCurve* offsetCurve) {
  if (offsetCurve->curveType() == GCT_LINE || offsetCurve->curveType() == GCT_ARC) return;
  XYZ ends[2];
  double range[2];
  edge.getEnds(ends[0], ends[1]);
  for (int end : {0, 1})
    if (offsetCurve->projectPoint(ends[end], /*foot=*/nullptr, &range[end])) return;
  if (range[0] < range[1]) offsetCurve->boundCurve(range);
}

// Their offset curves get tags that lead back to them.
Err PlanarOffsetLoopRepairer::listSides(CurveLoop const& untrimmed, OffsetCurveOrigins const& origins) {
  for (Owner<GCurve> const& curve : untrimmed.getCurves()) {
    auto const& [edge, distance] = origins.at(curve.get());
    Owner<GCurve> edgeCurve = edge->convertToCrv(&m_face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/false,
                                                 /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (!edgeCurve) return ERR_FAILURE;
    boundBesideEdge(*edgeCurve, curve.get());
    XYZ middle;
    edgeCurve->evaluate(/*normalized=*/true, 0.5, middle);
    m_edgeCurves.appendOwned(std::move(edgeCurve));
    double& move = m_moves.extend();
    if (curve->projectPoint(middle, /*foot=*/nullptr, /*t=*/nullptr, /*normalized=*/false, &move, /*inside=*/nullptr,
                            /*extended=*/true))
      return ERR_FAILURE;
    if (distance < 0) move = -move;
    int const place = static_cast<int>(m_sides.size());
    m_sides.push_back({edge, distance, curve->getTag()});
    curve->setTag(m_generator.updateForCurve(nullptr, CurveHist(SIDE_KEY, place, -1, -1, -1)));
  }
  return ERR_SUCCESS;
}

Err PlanarOffsetLoopRepairer::run(CurveLoop const& untrimmed, bool forSplit, Owner<CurveLoop>& offsetLoop,
                                  OffsetCurveOrigins& origins) {
  // Sides that move outwards pass what surrounds them, as those of a hole do.
  auto const [least, most] = std::minmax_element(m_moves.begin(), m_moves.end());
  bool const isOutwards = *least < 0 && *most <= TessDefaults::VertexEps;
  if (isOutwards)
    for (double& move : m_moves) move = -move;
  Owner<Plane> const plane = getPlaneAlongLoop(m_face, /*isLoopCCW=*/!isOutwards);
  SweptStrips const strips(m_edgeCurves, untrimmed, m_moves, *plane, /*withSteps=*/forSplit);
  if (isRight(strips, /*mayLeaveLess=*/!forSplit, &offsetLoop)) return ERR_SUCCESS;

  OffsetPlanarFaceEdgeLoopGapTagHelper gapTags(&m_generator, GAP_KEY, -1, -1);
  OwnerArr<CurveLoop> loops;
  if (arrangePlanarCurves(strips.makeBorders(&gapTags).get(), &m_generator, loops, /*pBoundingFace=*/nullptr,
                          getPlaneAlongLoop(m_face, m_loop.isCCW()).get(), /*registerCurves=*/false))
    return ERR_FAILURE;
  // One of them must be all that is left, since one loop answers one.
  do {
    offsetLoop.reset(loops.empty() ? new CurveLoop(/*open=*/true) : loops.take(loops.size() - 1));
    if (!isRight(strips, /*mayLeaveLess=*/false, &offsetLoop)) continue;
    restoreTags(*offsetLoop, &origins);
    return ERR_SUCCESS;
  } while (!loops.empty());
  return ERR_FAILURE;
}

// Neighbours may cross a second time.
static bool crossesItself(CurveLoop const& loop, Plane const& plane) {
  Arr<UV> corners;
  for (UV const& pnt : makePolygon(loop, plane)) corners.append(pnt);
  return polygonSelfIntersects(corners);
}

// A loop that runs around nothing becomes an empty one.
bool PlanarOffsetLoopRepairer::isRight(SweptStrips const& strips, bool mayLeaveLess,
                                       Owner<CurveLoop>* offsetLoop) const {
  OwnerArr<CurveLoop> loops;
  if ((*offsetLoop)->numCurves() > 0) loops.append(std::move(*offsetLoop));
  bool const isRight = strips.leave(&loops, mayLeaveLess) &&
                       (loops.empty() || (isSoundOffsetLoop(*loops[0], m_loop) && !crossesItself(*loops[0], m_plane)));
  offsetLoop->reset(loops.empty() ? new CurveLoop(/*open=*/true) : loops.take(0));
  return isRight;
}

void PlanarOffsetLoopRepairer::restoreTags(CurveLoop const& loop, OffsetCurveOrigins* origins) const {
  origins->clear();
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    Side const* const side = findSide(curve->getTag());
    curve->setTag(side ? side->m_tag : -1);
    if (side) origins->insert({curve.get(), {side->m_edge, side->m_distance}});
  }
}

PlanarOffsetLoopRepairer::Side const* PlanarOffsetLoopRepairer::findSide(int tag) const {
  CurveHist hist;
  if (m_generator.getCurveHistForId(tag, &hist)) return nullptr;
  if (hist.getKeys()[0] == SplitCurve) return findSide(hist.getKeys()[1]);
  return hist.getKeys()[0] == SIDE_KEY ? &m_sides[hist.getKeys()[1]] : nullptr;
}
