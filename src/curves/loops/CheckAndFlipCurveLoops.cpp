#include "curves/loops/CheckAndFlipCurveLoops.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopAccuracy.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/faces/Face_findInvalidEdgesVersion.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "CurveLoop";

Owner<CheckAndFlipCurveLoopsVersion> CheckAndFlipCurveLoopsVersion::getCheckAndFlipCurveLoopsVersionForSketch(
    int sketchVersion) {
  if (sketchVersion > 2) return nullptr;
  return Owner<CheckAndFlipCurveLoopsVersion>(new CheckAndFlipCurveLoopsVersion(sketchVersion < 2 ? 1 : 2));
}

namespace {

GeomRefData makeEndRecord(GCurve const& curve, int end) {
  GeomRefData record;
  record.m_tag = curve.getTag();
  record.m_end = end;
  record.m_hasPoint = true;
  curve.getEnd(end, record.m_point);
  return record;
}

TessEpsCntrl makeTolerances(bool useOldIntersectors) {
  int const oldVersion = 0;
  return TessEpsCntrl(0, useOldIntersectors ? &oldVersion : nullptr);
}

GCurve const* findCurve(OwnerArr<CurveLoop> const& loops, int tag) {
  for (int i = 0; i < loops.size(); ++i) {
    if (GCurve const* const curve = loops[i]->getCurveWithTag(tag)) return curve;
  }
  return nullptr;
}

// Lets a temporary face, which the loops bound, answer the questions. Its i-th edge loop is made from the i-th curve loop.
class LoopChecker {
 public:
  LoopChecker(OwnerArr<CurveLoop> const& loops, double const* normal, CheckAndFlipCurveLoopsOptions const& options,
              Arr<GeomRefData>& refData)
      : m_loops(loops),
        m_normal(normal),
        m_options(options),
        m_refData(refData),
        m_tols(makeTolerances(options.getUseOldIntersectors())),
        m_geom(m_tols) {}

  Err check() {
    if (Err const err = makeFace()) return err;
    if (Err const err = checkCrossings()) return err;
    if (!m_refData.empty()) return ERR_GAP;
    return m_options.getDisallowNestedLoops() ? checkNesting() : ERR_SUCCESS;
  }

  Err flip(int& numOuterLoops, Arr<bool>* flipped) const {
    numOuterLoops = 0;
    EdgeLoop const* edgeLoop = m_face->getFirstLoop();
    for (int i = 0; i < m_loops.size(); ++i, edgeLoop = edgeLoop->nextLoop()) {
      if (!edgeLoop) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");
      if (edgeLoop->isOpen()) continue;
      bool const isOuter = edgeLoop->shouldBeCCW(/*face=*/nullptr);
      if (isOuter) ++numOuterLoops;
      if (edgeLoop->isCCW() == isOuter) continue;
      m_loops[i]->flip();
      if (flipped) (*flipped)[i] = true;
    }
    return ERR_SUCCESS;
  }

  TessEpsCntrl const& getTolerances() const { return m_tols; }

 private:
  Err makeFace() {
    GCurve const* const first = m_loops[0] ? m_loops[0]->first() : nullptr;
    if (!first || !first->isBound()) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null loop or curve, or unbounded curve.");
    }
    XYZ start;
    first->getEnd(0, start);
    m_face = new Face(/*hist=*/nullptr, new Plane(m_normal, start), &m_geom, /*normalFlipped=*/false);
    for (int i = 0; i < m_loops.size(); ++i) {
      if (!m_loops[i]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null loop or curve, or unbounded curve.");
      if (Err const err = addLoop(*m_loops[i])) return err;
    }
    return ERR_SUCCESS;
  }

  Err addLoop(CurveLoop const& loop) {
    if (loop.isOpen() && !m_options.getAllowOpenLoops()) {
      if (!loop.first() || !loop.last()) {
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null loop or curve, or unbounded curve.");
      }
      m_refData.append(makeEndRecord(*loop.first(), 0));
      m_refData.append(makeEndRecord(*loop.last(), 1));
    }
    return m_face->projectCurveLoopOnto(&loop, m_normal, &m_geom, /*newLoop=*/nullptr, /*copyTags=*/true,
                                        /*reversed=*/false);
  }

  Err checkCrossings() {
    int const version = m_options.getCheckAndFlipCurveLoopsVersion().getVersion();
    bool const useOldSearch = version < 3;
    EdgeIntersectionCheckOptions options;
    options.checkType = m_options.getCheckDegen() ? ICT_STRICT : ICT_ALLOW_EDGE_TOUCHING;
    options.checkSelfIntersection = !m_options.getDoNotCheckForSelfIntersections();
    options.useOldModel = m_options.getUseOldIntersectors();
    options.degenTestNoScale = m_options.getUseOldIntersectors() || useOldSearch;
    auto const searchVersion = Face_findInvalidEdgesVersion::make(version);
    Arr<int> tags;
    m_face->findInvalidEdges(options, m_tols, &tags, useOldSearch ? &searchVersion : nullptr);
    if (tags.empty()) return ERR_SUCCESS;
    if (tags.size() == 1) return ERR_FAILURE;

    m_refData.clear();
    for (int i : {0, 1}) m_refData.extend().m_tag = tags[i];
    XYZ tangents[2];
    for (int i : {0, 1}) {
      GCurve const* const curve = findCurve(m_loops, tags[i]);
      if (!curve) return ERR_FAILURE;
      curve->evaluate(/*normalized=*/true, 1, nullptr, nullptr, nullptr, tangents[i]);
    }
    return vecsAreParallel(tangents[0], tangents[1]) ? ERR_ON_BOUNDARY : ERR_INVALID_RESULT;
  }

  Err checkNesting() {
    for (EdgeLoop const* loop = m_face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      if (loop->shouldBeCCW(/*face=*/nullptr)) continue;
      m_refData.clear();
      for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) m_refData.extend().m_tag = it.data()->getTag();
      return ERR_NESTED_LOOP;
    }
    return ERR_SUCCESS;
  }

  OwnerArr<CurveLoop> const& m_loops;
  double const* const m_normal;
  CheckAndFlipCurveLoopsOptions const& m_options;
  Arr<GeomRefData>& m_refData;
  TessEpsCntrl const m_tols;
  Geometry m_geom;
  Face* m_face = nullptr;
};

}

Err checkAndFlipCurveLoops(OwnerArr<CurveLoop> const& loops, double const* normal,
                           CheckAndFlipCurveLoopsOptions const& options, Arr<GeomRefData>* refData, int* numOuterLoops,
                           Arr<bool>* flipped) {
  if (numOuterLoops) *numOuterLoops = 0;
  if (flipped) flipped->clear();
  if (loops.empty()) return ERR_SUCCESS;
  if (flipped) flipped->resize(loops.size());

  Arr<GeomRefData> ownRefData;  // open loops are told by it
  if (!refData) refData = &ownRefData;
  LoopChecker checker(loops, normal, options, *refData);
  if (Err const err = checker.check()) return err;
  if (options.getFlipLoops()) {
    int count = 0;
    Err const err = checker.flip(count, flipped);
    if (numOuterLoops) *numOuterLoops = count;
    if (err) return err;
  }
  return reportInaccurateCurveLoops(loops, checker.getTolerances(), options.getDoInHouseAccuracyCheck(), refData);
}
