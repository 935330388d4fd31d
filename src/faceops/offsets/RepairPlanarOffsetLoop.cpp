#include "faceops/offsets/RepairPlanarOffsetLoop.h"

#include <algorithm>

#include "faceops/offsets/InsetCheck.h"
#include "faceops/offsets/OffsetPlanarFaceEdgeLoopGapTagHelper.h"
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
  PlanarOffsetLoopRepairer(EdgeLoop const& loop, bool forSplit)
      : m_loop(loop),
        m_forSplit(forSplit),
        m_isHole(!loop.isCCW()),
        m_face(*loop.getFace()),
        m_plane(getPlaneAlongLoop(m_face, loop.isCCW())),
        m_facePlane(getPlaneAlongLoop(m_face, /*isLoopCCW=*/true)) {}

  Err listSides(CurveLoop const& untrimmed, OffsetCurveOrigins const& origins);
  // mayBridge: lines may bridge gaps between offset curves.
  bool areRight(OwnerArr<CurveLoop>* loops, bool mayBridge) const;
  bool mayLackSides(OwnerArr<CurveLoop> const& loops) const;
  // WITH_STEPS: offset curves that only meet far off stay apart, with a line between them.
  enum Way { TRIMMED, WITH_STEPS, FROM_STRIPS };
  Err makeLoops(CurveLoop const& untrimmed, Way way, OwnerArr<CurveLoop>* loops);
  void restoreTags(CurveLoop const& loop, OffsetCurveOrigins* origins) const;

 private:
  Err makeLoopsFromStrips(OwnerArr<CurveLoop>* loops);
  struct Side {
    Edge const* m_edge;
    double m_distance;  // as it was asked for
    int m_tag;          // of the offset curve
  };
  Side const* findSide(int tag) const;
  bool areMovesEven() const;
  bool hasRoundSides() const;
  // Of round sides, or where some move outwards, it isn't known what the strips leave.
  bool canUseStrips() const {
    return !hasRoundSides() &&
           std::none_of(m_sides.begin(), m_sides.end(), [](Side const& side) { return side.m_distance < 0; });
  }

  EdgeLoop const& m_loop;
  bool const m_forSplit;
  bool const m_isHole;  // which grows
  Face const& m_face;
  Owner<Plane> const m_plane;      // along the loop
  Owner<Plane> const m_facePlane;  // along the outline
  LocalGeomGenerator m_generator;
  std::vector<Side> m_sides;
  std::vector<int> m_tags;  // that lead back to them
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
    m_tags.push_back(m_generator.updateForCurve(nullptr, CurveHist(SIDE_KEY, place, -1, -1, -1)));
    curve->setTag(m_tags.back());
  }
  return ERR_SUCCESS;
}

// Where one side moves farther than others it may overtake them, and what it passes then isn't lost.
bool PlanarOffsetLoopRepairer::areMovesEven() const {
  auto const [least, most] = std::minmax_element(m_moves.begin(), m_moves.end());
  return *most - *least <= TessEpsCntrl().getVertexEps();
}

bool PlanarOffsetLoopRepairer::areRight(OwnerArr<CurveLoop>* loops, bool mayBridge) const {
  if (canUseStrips()) {
    SweptStrips const strips(m_edgeCurves, m_moves, *m_facePlane, /*withSteps=*/m_forSplit);
    if (!strips.leave(loops, /*mayLeaveLess=*/!m_forSplit && !loops->empty())) return false;
  } else if (!m_isHole && (loops->empty() || areMovesEven())) {
    // Where nothing is left, the largest of the moves must have taken all: smaller ones leave more.
    double const distance = *std::max_element(m_moves.begin(), m_moves.end());
    if (!reduceToInset(loops, m_edgeCurves, *m_plane, distance, mayBridge)) return false;
  }
  for (int i = 0; i < loops->size(); ++i)
    if (!isSoundOffsetLoop(*(*loops)[i], m_loop)) return false;
  return true;
}

bool PlanarOffsetLoopRepairer::hasRoundSides() const {
  Arr<Owner<GCurve>> const& edges = m_edgeCurves.getCurves();
  return std::any_of(edges.begin(), edges.end(), [](auto const& edge) { return edge->curveType() != GCT_LINE; });
}

// What has vanished may have done so too early: round sides that leave their neighbours take these with them.
bool PlanarOffsetLoopRepairer::mayLackSides(OwnerArr<CurveLoop> const& loops) const {
  return hasRoundSides() && (loops.empty() || (!areMovesEven() && loops[0]->numCurves() < m_edgeCurves.numCurves()));
}

Err PlanarOffsetLoopRepairer::makeLoopsFromStrips(OwnerArr<CurveLoop>* loops) {
  if (m_isHole || !canUseStrips()) return ERR_NOT_APPLICABLE;
  OffsetPlanarFaceEdgeLoopGapTagHelper gapTags(&m_generator, GAP_KEY, -1, -1);
  SweptStrips const strips(m_edgeCurves, m_moves, *m_facePlane, /*withSteps=*/m_forSplit);
  Owner<CurveLoop> const borders = strips.makeBorders(m_tags, &gapTags);
  return arrangePlanarCurves(borders.get(), &m_generator, *loops, /*pBoundingFace=*/nullptr, m_facePlane.get(),
                             /*registerCurves=*/false);
}

Err PlanarOffsetLoopRepairer::makeLoops(CurveLoop const& untrimmed, Way way, OwnerArr<CurveLoop>* loops) {
  if (way == FROM_STRIPS) return makeLoopsFromStrips(loops);
  // Nothing would tell whether such loops keep what sides have passed.
  if (way == WITH_STEPS && hasRoundSides() && !areMovesEven()) return ERR_NOT_APPLICABLE;
  Owner<CurveLoop> const curves = untrimmed.copy(/*keepTags=*/true);
  OffsetPlanarFaceEdgeLoopGapTagHelper gapTags(&m_generator, GAP_KEY, -1, -1);
  TessEpsCntrl const tols;
  TrimCurvesOptions options(tols);
  options.connectNonInt().alwaysIntersectPerpLines().gapTagHelper(&gapTags);
  if (way == WITH_STEPS) options.addJogsIfNotWithin().allowedJogsOverGaps(FARTHEST_MEETING_OVER_GAP);
  return trimOffsetPlanarFaceCurveLoop(curves.get(), options, &m_generator, *loops, /*pBoundingFace=*/nullptr,
                                       m_plane.get(), /*registerCurves=*/false);
}

PlanarOffsetLoopRepairer::Side const* PlanarOffsetLoopRepairer::findSide(int tag) const {
  CurveHist hist;
  if (m_generator.getCurveHistForId(tag, &hist)) return nullptr;
  if (hist.getKeys()[0] == SplitCurve) return findSide(hist.getKeys()[1]);
  return hist.getKeys()[0] == SIDE_KEY ? &m_sides[hist.getKeys()[1]] : nullptr;
}

void PlanarOffsetLoopRepairer::restoreTags(CurveLoop const& loop, OffsetCurveOrigins* origins) const {
  origins->clear();
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    Side const* const side = findSide(curve->getTag());
    curve->setTag(side ? side->m_tag : -1);
    if (side) origins->insert({curve.get(), {side->m_edge, side->m_distance}});
  }
}

Err repairPlanarOffsetLoop(EdgeLoop const& loop, CurveLoop const& untrimmed, OffsetCurveOrigins const& untrimmedOrigins,
                           bool forSplit, Owner<CurveLoop>& offsetLoop, OffsetCurveOrigins& origins) {
  PlanarOffsetLoopRepairer repairer(loop, forSplit);
  if (repairer.listSides(untrimmed, untrimmedOrigins)) return ERR_FAILURE;
  OwnerArr<CurveLoop> loops, made;
  if (offsetLoop->numCurves() > 0) loops.append(std::move(offsetLoop));
  bool isRight = repairer.areRight(&loops, /*mayBridge=*/false);
  using Repairer = PlanarOffsetLoopRepairer;
  for (Repairer::Way const way : {Repairer::TRIMMED, Repairer::WITH_STEPS, Repairer::FROM_STRIPS}) {
    bool const isNeeded = !isRight || (way == Repairer::TRIMMED && repairer.mayLackSides(loops));
    if (!isNeeded || repairer.makeLoops(untrimmed, way, &made) || !repairer.areRight(&made, /*mayBridge=*/true))
      continue;
    isRight = made.size() <= 1;
    loops.swap(made);
    if (!loops.empty()) repairer.restoreTags(*loops[0], &origins);
    break;
  }
  offsetLoop.reset(loops.empty() ? new CurveLoop(/*open=*/true) : loops.release(0));
  return isRight ? ERR_SUCCESS : ERR_FAILURE;
}
