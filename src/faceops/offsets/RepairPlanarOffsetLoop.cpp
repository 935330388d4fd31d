#include "faceops/offsets/RepairPlanarOffsetLoop.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "faceops/offsets/OffsetPlanarFaceEdgeLoopGapTagHelper.h"
#include "faceops/offsets/TrimOffsetPlanarFaceCurveLoop.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

struct Side {
  Edge const* m_edge = nullptr;
  double m_distance = 0;  // as it was asked for
  int m_tag = -1;         // of the offset curve
  Owner<GCurve> m_curve, m_offsetCurve;

  // Where the offset curve lies from a point of the edge.
  Err getMove(double t, XYZ* pnt, XYZ* move) const {
    XYZ moved;
    m_curve->evaluate(/*normalized=*/true, t, *pnt);
    if (m_offsetCurve->projectPoint(*pnt, moved, /*t=*/nullptr, /*normalized=*/false, /*dist=*/nullptr,
                                    /*inside=*/nullptr, /*extended=*/true))
      return ERR_FAILURE;
    *move = moved - *pnt;
    return ERR_SUCCESS;
  }
};

// Beyond the end of an edge the offset curves of two sides still pass over what lies before the point where they meet.
struct Corner {
  XYZ m_pnt, m_moves[2];
  double m_reach = 0;  // to that point

  Corner(XYZ const& pnt, XYZ const& move0, XYZ const& move1) : m_pnt(pnt), m_moves{move0, move1} {
    XYZ cross;
    vecCross(move0, move1, cross);
    // The curves stand upright on their moves, so that the corner, both moved ends and that point lie on one circle.
    double const sine = cross.length() / (move0.length() * move1.length());
    if (sine > DOUBLE_EPS) m_reach = (move0 - move1).length() / sine;
  }
  bool isPassed(XYZ const& pnt, double tol) const {
    XYZ const fromCorner = pnt - m_pnt;
    return fromCorner.length() < m_reach - tol && std::all_of(m_moves, m_moves + 2, [&](XYZ const& move) {
             double const height = vecDot(fromCorner, move) / move.length();
             return height > tol && height < move.length() - tol;
           });
  }
};

class PlanarOffsetLoopRepairer {
 public:
  PlanarOffsetLoopRepairer(EdgeLoop const* loop, OffsetCurveOrigins const& origins)
      : m_loop(loop), m_face(*loop->getFace()), m_origins(origins) {}

  Err listSides(CurveLoop const& untrimmed);
  // Where one side moves farther than others it may overtake them, and what it passes then isn't lost.
  bool hasOneMove() const { return m_leastMove > m_tol && m_greatestMove - m_leastMove < m_tol; }
  bool isSound(CurveLoop const& loop) const;
  // Without a curve when nothing is left.
  Err makeLoopAnew(CurveLoop& untrimmed, Owner<CurveLoop>& offsetLoop, OffsetCurveOrigins& origins);

 private:
  bool isPassed(XYZ const& pnt) const;
  Side const* findSide(int tag) const;

  EdgeLoop const* const m_loop;
  Face const& m_face;
  OffsetCurveOrigins const& m_origins;
  TessEpsCntrl const m_tols;
  double const m_tol = m_tols.getVertexEps();
  LocalGeomGenerator m_generator;
  std::vector<Side> m_sides;
  std::vector<Corner> m_corners;
  double m_leastMove = UNSET_DOUBLE, m_greatestMove = 0;  // in the plane
};

}

Err PlanarOffsetLoopRepairer::listSides(CurveLoop const& untrimmed) {
  int i = 0;
  for (ConstEdgeLoopIter it(m_loop); !it.isDone(); it.increment(), ++i) {
    Side side;
    side.m_edge = it.data();
    side.m_tag = untrimmed.getCurves()[i]->getTag();
    side.m_offsetCurve = untrimmed.getCurves()[i]->copy();
    side.m_curve = side.m_edge->convertToCrv(&m_face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/false,
                                             /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    for (auto const& [curve, origin] : m_origins)
      if (origin.first == side.m_edge) side.m_distance = origin.second;
    XYZ middle, move;
    if (!side.m_curve || side.getMove(0.5, &middle, &move)) return ERR_FAILURE;
    m_leastMove = std::min(m_leastMove, move.length());
    m_greatestMove = std::max(m_greatestMove, move.length());
    m_sides.push_back(std::move(side));
  }
  if (!hasOneMove()) return ERR_SUCCESS;
  for (size_t k = 0; k < m_sides.size(); ++k) {
    XYZ pnt, moves[2];
    if (m_sides[k ? k - 1 : m_sides.size() - 1].getMove(1, &pnt, &moves[0]) || m_sides[k].getMove(0, &pnt, &moves[1]))
      return ERR_FAILURE;
    m_corners.emplace_back(pnt, moves[0], moves[1]);
  }
  return ERR_SUCCESS;
}

// Whether some side has moved over the point.
bool PlanarOffsetLoopRepairer::isPassed(XYZ const& pnt) const {
  for (Side const& side : m_sides) {
    double dist;
    bool isInside = false;
    if (!side.m_curve->projectPoint(pnt, /*foot=*/nullptr, /*t=*/nullptr, /*normalized=*/false, &dist, &isInside) &&
        isInside && dist < m_leastMove - m_tol)
      return true;
  }
  return std::any_of(m_corners.begin(), m_corners.end(), [&](Corner const& corner) {
    return vecDist(corner.m_pnt, pnt) < m_leastMove - m_tol || corner.isPassed(pnt, m_tol);
  });
}

bool PlanarOffsetLoopRepairer::isSound(CurveLoop const& loop) const {
  if (loop.numCurves() == 0 || loop.isOpen()) return false;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    for (double const t : {0.0, 0.5}) {
      XYZ pnt;
      curve->evaluate(/*normalized=*/true, t, pnt);
      if (isPassed(pnt)) return false;
    }
  }
  return true;
}

constexpr int SIDE_KEY = 0, GAP_KEY = 1;

Side const* PlanarOffsetLoopRepairer::findSide(int tag) const {
  CurveHist hist;
  if (m_generator.getCurveHistForId(tag, &hist)) return nullptr;
  if (hist.getKeys()[0] == SplitCurve) return findSide(hist.getKeys()[1]);
  return hist.getKeys()[0] == SIDE_KEY ? &m_sides[hist.getKeys()[1]] : nullptr;
}

Err PlanarOffsetLoopRepairer::makeLoopAnew(CurveLoop& untrimmed, Owner<CurveLoop>& offsetLoop,
                                           OffsetCurveOrigins& origins) {
  for (int i = 0; i < untrimmed.numCurves(); ++i)
    untrimmed.getCurves()[i]->setTag(m_generator.updateForCurve(nullptr, CurveHist(SIDE_KEY, i, -1, -1, -1)));
  OffsetPlanarFaceEdgeLoopGapTagHelper gapTags(&m_generator, GAP_KEY, -1, -1);
  TrimCurvesOptions options(m_tols);
  options.connectNonInt().alwaysIntersectPerpLines().gapTagHelper(&gapTags);
  Owner<Plane> const plane = getPlaneAlongLoop(m_face, m_loop->isCCW());
  OwnerArr<CurveLoop> loops;
  if (!plane || trimOffsetPlanarFaceCurveLoop(&untrimmed, options, &m_generator, loops, /*pBoundingFace=*/nullptr,
                                              plane.get(), /*registerCurves=*/false))
    return ERR_FAILURE;
  for (int i = loops.size() - 1; i >= 0; --i)
    if (!isSound(*loops[i])) loops.remove(i);
  if (loops.size() > 1) return ERR_FAILURE;

  OffsetCurveOrigins newOrigins;
  offsetLoop.reset(loops.empty() ? new CurveLoop(/*open=*/false) : loops.release(0));
  for (Owner<GCurve> const& curve : offsetLoop->getCurves()) {
    Side const* const side = findSide(curve->getTag());
    curve->setTag(side ? side->m_tag : -1);
    if (side) newOrigins.insert({curve.get(), {side->m_edge, side->m_distance}});
  }
  origins.swap(newOrigins);
  return ERR_SUCCESS;
}

Err repairPlanarOffsetLoop(EdgeLoop const* loop, CurveLoop& untrimmed, Owner<CurveLoop>& offsetLoop,
                           OffsetCurveOrigins& origins) {
  PlanarOffsetLoopRepairer repairer(loop, origins);
  if (repairer.listSides(untrimmed) || !repairer.hasOneMove() || repairer.isSound(*offsetLoop)) return ERR_SUCCESS;
  return repairer.makeLoopAnew(untrimmed, offsetLoop, origins);
}
