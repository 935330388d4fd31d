#include "faceops/offsets/RepairPlanarOffsetLoop.h"

#include <algorithm>
#include <cmath>

#include "curves/loops/CurveLoopUtilities.h"
#include "faceops/offsets/OffsetPlanarFaceEdgeLoopGapTagHelper.h"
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
  explicit PlanarOffsetLoopRepairer(EdgeLoop const& loop) : m_loop(loop), m_face(*loop.getFace()) {}

  Err listSides(CurveLoop const& untrimmed, OffsetCurveOrigins const& origins);
  // Where one side moves farther than others it may overtake them, and what it passes then isn't lost.
  bool hasOneMove() const;
  // origins: of the offset curves in the loop
  bool isBesideSides(CurveLoop const& offsetLoop, OffsetCurveOrigins const& origins) const {
    auto const isBridge = [&](GCurve* curve) { return !origins.count(curve); };
    return isLoopBesideEdges(offsetLoop, m_edgeCurves, m_moves, isBridge);
  }
  bool hasCornerBesideSides(CurveLoop const& offsetLoop) const;
  Err makeLoops(CurveLoop& untrimmed, OwnerArr<CurveLoop>* loops);
  OffsetCurveOrigins findOrigins(CurveLoop const& loop) const;
  void restoreTags(CurveLoop const& loop) const;

 private:
  struct Side {
    Edge const* m_edge;
    double m_distance;  // as it was asked for
    int m_tag;          // of the offset curve
  };
  Side const* findSide(int tag) const;

  EdgeLoop const& m_loop;
  Face const& m_face;
  TessEpsCntrl const m_tols;
  LocalGeomGenerator m_generator;
  std::vector<Side> m_sides;
  CurveLoop m_edgeCurves{/*open=*/false};
  Arr<double> m_moves;  // of the edges, in the plane
};

}

// Their offset curves get tags that lead back to them.
Err PlanarOffsetLoopRepairer::listSides(CurveLoop const& untrimmed, OffsetCurveOrigins const& origins) {
  for (Owner<GCurve> const& curve : untrimmed.getCurves()) {
    auto const& [edge, distance] = origins.at(curve.get());
    Owner<GCurve> edgeCurve = edge->convertToCrv(&m_face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/false,
                                                 /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (!edgeCurve) return ERR_FAILURE;
    XYZ middle;
    edgeCurve->evaluate(/*normalized=*/true, 0.5, middle);
    m_edgeCurves.appendOwned(std::move(edgeCurve));
    if (curve->projectPoint(middle, /*foot=*/nullptr, /*t=*/nullptr, /*normalized=*/false, &m_moves.extend(),
                            /*inside=*/nullptr, /*extended=*/true))
      return ERR_FAILURE;
    int const place = static_cast<int>(m_sides.size());
    m_sides.push_back({edge, distance, curve->getTag()});
    curve->setTag(m_generator.updateForCurve(nullptr, CurveHist(SIDE_KEY, place, -1, -1, -1)));
  }
  return ERR_SUCCESS;
}

bool PlanarOffsetLoopRepairer::hasOneMove() const {
  auto const [least, most] = std::minmax_element(m_moves.begin(), m_moves.end());
  return *most - *least <= m_tols.getVertexEps();
}

bool PlanarOffsetLoopRepairer::hasCornerBesideSides(CurveLoop const& offsetLoop) const {
  return std::any_of(offsetLoop.getCurves().begin(), offsetLoop.getCurves().end(), [&](Owner<GCurve> const& curve) {
    XYZ corner;
    curve->getEnd(0, corner);
    return isBesideEdge(corner, m_edgeCurves, m_moves);
  });
}

Err PlanarOffsetLoopRepairer::makeLoops(CurveLoop& untrimmed, OwnerArr<CurveLoop>* loops) {
  OffsetPlanarFaceEdgeLoopGapTagHelper gapTags(&m_generator, GAP_KEY, -1, -1);
  TrimCurvesOptions options(m_tols);
  options.connectNonInt().alwaysIntersectPerpLines().gapTagHelper(&gapTags);
  if (hasOneMove()) options.removeInOrderOfVanishing();
  Owner<Plane> const plane = getPlaneAlongLoop(m_face, m_loop.isCCW());
  if (!plane || trimOffsetPlanarFaceCurveLoop(&untrimmed, options, &m_generator, *loops, /*pBoundingFace=*/nullptr,
                                              plane.get(), /*registerCurves=*/false))
    return ERR_FAILURE;
  for (int i = loops->size() - 1; i >= 0; --i) {
    if (!isBesideSides(*(*loops)[i], findOrigins(*(*loops)[i]))) continue;
    XYZ centroid;
    if (!hasOneMove() || (*loops)[i]->getCentroid(centroid) || !isBesideEdge(centroid, m_edgeCurves, m_moves))
      return ERR_FAILURE;
    loops->remove(i);  // it runs around nothing
  }
  return ERR_SUCCESS;
}

PlanarOffsetLoopRepairer::Side const* PlanarOffsetLoopRepairer::findSide(int tag) const {
  CurveHist hist;
  if (m_generator.getCurveHistForId(tag, &hist)) return nullptr;
  if (hist.getKeys()[0] == SplitCurve) return findSide(hist.getKeys()[1]);
  return hist.getKeys()[0] == SIDE_KEY ? &m_sides[hist.getKeys()[1]] : nullptr;
}

OffsetCurveOrigins PlanarOffsetLoopRepairer::findOrigins(CurveLoop const& loop) const {
  OffsetCurveOrigins origins;
  for (Owner<GCurve> const& curve : loop.getCurves())
    if (Side const* const side = findSide(curve->getTag()))
      origins.insert({curve.get(), {side->m_edge, side->m_distance}});
  return origins;
}

void PlanarOffsetLoopRepairer::restoreTags(CurveLoop const& loop) const {
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    Side const* const side = findSide(curve->getTag());
    curve->setTag(side ? side->m_tag : -1);
  }
}

static double getLength(CurveLoop const& loop) {
  double length = 0;
  for (Owner<GCurve> const& curve : loop.getCurves()) length += curve->approxLength();
  return length;
}

// Where a loop crosses itself, the pieces lack what runs the other way round.
static bool isMadeOf(CurveLoop const& loop, OwnerArr<CurveLoop> const& pieces) {
  double rest = getLength(loop);
  for (int i = 0; i < pieces.size(); ++i) rest -= getLength(*pieces[i]);
  return std::abs(rest) < TessEpsCntrl().getShortCurveTol();
}

static double getArea(CurveLoop const& loop) {
  OwnerArr<CurveLoop> loops;
  loops.append(loop.copy(/*keepTags=*/false));
  int tag = 0;
  for (Owner<GCurve> const& curve : loops[0]->getCurves()) curve->setTag(tag++);  // the face wants some
  double area = 0;
  (void)CurveLoopUtilities::computeAreaOfCurveLoops(loops, &area);  // 0 where no face fits in
  return area;
}

// Whether the trimming has taken out sides that still bound something.
static bool lacksPart(CurveLoop const& loop, OwnerArr<CurveLoop> const& pieces) {
  double missing = -getArea(loop);
  for (int i = 0; i < pieces.size(); ++i) missing += getArea(*pieces[i]);
  return missing > TessEpsCntrl().getVertexEps() * getLength(loop);
}

// Whether it is closed, runs as the loop of the face does and doesn't meet itself.
static bool isSimple(CurveLoop const& offsetLoop, EdgeLoop const& loop) {
  if (offsetLoop.numCurves() == 0 || offsetLoop.isOpen() || offsetLoop.checkNotNbrsIntersect(/*allPairs=*/true))
    return false;
  XYZ normal;
  loop.getFace()->evaluate(UV(), /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  return offsetLoop.isCCW(normal, TessEpsCntrl()) == loop.isCCW();
}

Err repairPlanarOffsetLoop(EdgeLoop const& loop, CurveLoop& untrimmed, OffsetCurveOrigins const& untrimmedOrigins,
                           Owner<CurveLoop>& offsetLoop, OffsetCurveOrigins& origins) {
  bool const isLoopSimple = isSimple(*offsetLoop, loop);
  if (isLoopSimple && offsetLoop->numCurves() == untrimmed.numCurves()) return ERR_SUCCESS;
  PlanarOffsetLoopRepairer repairer(loop);
  if (repairer.listSides(untrimmed, untrimmedOrigins)) return ERR_FAILURE;
  if (isLoopSimple && !repairer.hasOneMove()) return ERR_SUCCESS;
  bool const isClear = isLoopSimple && !repairer.isBesideSides(*offsetLoop, origins);
  OwnerArr<CurveLoop> loops;
  if (repairer.makeLoops(untrimmed, &loops)) return isClear ? ERR_SUCCESS : ERR_FAILURE;
  // Where a side is missing, just a corner may come too close to it.
  bool const lacksCut =
      loops.size() == 1 && repairer.hasCornerBesideSides(*offsetLoop) && !repairer.hasCornerBesideSides(*loops[0]);
  if (isClear && !lacksCut && !lacksPart(*offsetLoop, loops)) return ERR_SUCCESS;
  if (loops.size() > 1) return isMadeOf(*offsetLoop, loops) ? ERR_SUCCESS : ERR_FAILURE;
  offsetLoop.reset(loops.empty() ? new CurveLoop(/*open=*/false) : loops.release(0));
  OffsetCurveOrigins newOrigins = repairer.findOrigins(*offsetLoop);
  origins.swap(newOrigins);
  repairer.restoreTags(*offsetLoop);
  return ERR_SUCCESS;
}
