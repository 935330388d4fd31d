#include "faceops/offsets/OffsetPlanarFaceEdgeLoop.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveCast.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/offsets/OffsetPlanarFaceEdgeLoopGapTagHelper.h"
#include "faceops/offsets/SweptStrips.h"
#include "faceops/offsets/TrimOffsetPlanarFaceCurveLoop.h"
#include "faceops/offsets/ValidateOffsetLoops.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceRegionUtil";

static DebugModes::DebugMode const s_envelopeCheckOff("Morfbase_OffsetFaceEnvelopeCheckOff", 5,
                                                      "Switches off the envelope check for face offset utility");
static DebugModes::DebugMode const s_preserveOld("trimPlanarFaceCurveLoop_PreserveOld", 5,
                                                 "Preserve old behavior while calling trimOffsetPlanarFaceCurveLoop");

namespace {

class PlanarLoopOffsetter {
 public:
  PlanarLoopOffsetter(EdgeLoop const& loop, double offset, GeomGenerator* generator, int hA, int hB, int hC,
                      crs::Set<int> const* fixedEdges, crs::Map<int, double> const* edgeOffsets)
      : m_loop(loop),
        m_face(*loop.getFace()),
        m_offset(offset),
        m_generator(generator),
        m_hA(hA),
        m_hB(hB),
        m_hC(hC),
        m_fixedEdges(fixedEdges),
        m_edgeOffsets(edgeOffsets),
        m_isCCW(loop.isCCW()),
        m_plane(getPlaneAlongLoop(m_face, m_isCCW)) {}

  Err run(bool ignoreTags, OwnerArr<CurveLoop>& result);

 private:
  Err decideOnTags();
  Err offsetEdges();
  Err offsetEdge(Edge const* edge, int position);
  double findDistance(int edgeTag);
  Err makeOffsetCurve(GCurve const& curve, double distance, Owner<GCurve>* out);
  Err trim(OwnerArr<CurveLoop>& result);
  Err validate(OwnerArr<CurveLoop>& result) const;
  void separateSidesInLine(OwnerArr<CurveLoop>* result) const;
  bool fitToStrips(OwnerArr<CurveLoop>* result) const;

  EdgeLoop const& m_loop;
  Face const& m_face;
  double m_offset;
  GeomGenerator* m_generator;
  int m_hA, m_hB, m_hC;
  crs::Set<int> const* m_fixedEdges;
  crs::Map<int, double> const* m_edgeOffsets;
  TessEpsCntrl const m_tols;
  bool m_isCCW;
  Owner<Plane> const m_plane;  // in its parameters the loop runs counter-clockwise
  bool m_useTags = false;
  CurveLoop m_edgeCurves{/*open=*/false}, m_offsetCurves{/*open=*/false};
  CurveLoop m_untrimmed{/*open=*/false};  // one for each edge
  bool m_hasShortCurves = false;
  bool m_hasFixedEdges = false;
  bool m_grows = false, m_shrinks = false;
};

}

Err offsetPlanarFaceEdgeLoop(EdgeLoop const* loop, double offset, OwnerArr<CurveLoop>& result, GeomGenerator* generator,
                             int hA, int hB, int hC, bool ignoreTags, crs::Set<int> const* fixedEdges,
                             crs::Map<int, double> const* edgeOffsets) {
  result.clear();
  if (fixedEdges && edgeOffsets)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "These two parameters should not be provided simultaneously.");
  Face const* const face = loop ? loop->getFace() : nullptr;
  bool const hasOffset = !fixedEdges || std::abs(offset) >= TessEpsCntrl().getVertexEps();
  if (!hasOffset || !face || !face->getSurface() || face->surfaceType() != SURF_TYPE_PLANE)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (!s_envelopeCheckOff.isSet()) {
    bool collapses = false;
    (void)offsetCollapsesLoop(loop, offset, fixedEdges, edgeOffsets, &collapses);
    if (collapses) return ERR_SUCCESS;
  }
  return PlanarLoopOffsetter(*loop, offset, generator, hA, hB, hC, fixedEdges, edgeOffsets).run(ignoreTags, result);
}

Err PlanarLoopOffsetter::run(bool ignoreTags, OwnerArr<CurveLoop>& result) {
  if (!ignoreTags && decideOnTags()) return ERR_FAILURE;
  if (offsetEdges()) return ERR_FAILURE;
  if (!m_edgeCurves.first()) return ERR_SUCCESS;
  if (trim(result)) return ERR_FAILURE;
  if (result.empty() && m_grows) A_WARN(8, "Very strange - by being enlarged a loop was offset into nothing");
  bool const canValidate = !result.empty() && !m_hasFixedEdges && !(m_grows && m_shrinks);
  if (canValidate && validate(result)) return ERR_FAILURE;
  if (m_grows && !m_shrinks) separateSidesInLine(&result);
  // Sides may have passed others than their neighbours.
  if (m_shrinks && !m_grows && !fitToStrips(&result))
    return A_FAIL(ERR_FAILURE, 8, "Did not manage to trim the offset loop");
  return ERR_SUCCESS;
}

Err PlanarLoopOffsetter::decideOnTags() {
  bool hasTagged = false, hasUntagged = false;
  for (ConstEdgeLoopIter it(&m_loop); !it.isDone(); it.increment())
    (it.data()->getTag() >= 0 ? hasTagged : hasUntagged) = true;
  if (!hasTagged && !hasUntagged) return A_FAIL(ERR_FAILURE, 8, "Edge loop without edges");
  if (hasTagged && hasUntagged)
    A_WARN(8, "Some edges in the loop have tags and some do not - tags are ignored alltogether");
  m_useTags = !hasUntagged;
  return ERR_SUCCESS;
}

// Curves

Err PlanarLoopOffsetter::offsetEdges() {
  int position = 0;
  for (ConstEdgeLoopIter it(&m_loop); !it.isDone(); it.increment())
    if (Err const err = offsetEdge(it.data(), position++)) return err;
  return ERR_SUCCESS;
}

static Owner<GCurve> shrinkToCentre(GCurve const& arc) {
  Owner<GCurve> centre = arc.copy();
  static_cast<GArc&>(*centre).setRadius(DOUBLE_EPS);
  return centre;
}

Err PlanarLoopOffsetter::offsetEdge(Edge const* edge, int position) {
  Owner<GCurve> curve = edge->convertToCrv(&m_face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                           /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
  if (!curve) return A_FAIL(ERR_FAILURE, 8, "Did not manage to convert edge into curve");
  if (curve->approxLength() < m_tols.getShortCurveTol())
    A_WARN(5, "A face with a suspiciously short edge is being offset");

  Owner<GCurve> offsetCurve;
  double const distance = findDistance(edge->getTag());
  if (Err const err = makeOffsetCurve(*curve, distance, &offsetCurve)) return err;
  if (offsetCurve) {
    int const key = m_useTags ? edge->getTag() : position;
    offsetCurve->setTag(m_generator ? m_generator->updateForCurve(nullptr, CurveHist(m_hA, m_hB, m_hC, key, -1))
                                    : position);
    m_untrimmed.appendOwned(offsetCurve->copy());
    m_offsetCurves.appendOwned(std::move(offsetCurve));
  } else {
    m_untrimmed.appendOwned(shrinkToCentre(*curve));
  }
  m_edgeCurves.appendOwned(std::move(curve));
  return ERR_SUCCESS;
}

// 0 for an edge that stays.
double PlanarLoopOffsetter::findDistance(int edgeTag) {
  double distance = m_offset;
  if (m_fixedEdges && m_fixedEdges->count(edgeTag)) distance = 0;
  if (m_edgeOffsets) {
    auto const entry = m_edgeOffsets->find(edgeTag);
    bool const isOffset = entry != m_edgeOffsets->end() && std::abs(entry->second) >= m_tols.getVertexEps();
    distance = isOffset ? entry->second : 0;
  }
  m_grows |= distance > 0;
  m_shrinks |= distance < 0;
  return distance;
}

// Rounding may leave a trace of an arc that shrinks to its centre. Loops can't be made of it.
static bool isTraceOfArc(GCurve const& curve) {
  auto const* const arc = curveCast<GArc>(&curve);
  return arc && arc->getRadius() < TessDefaults::VertexEps && arc->isDegenerate(TessDefaults::VertexEps);
}

// None for an arc that shrinks to its centre or beyond: its neighbours will close the gap.
Err PlanarLoopOffsetter::makeOffsetCurve(GCurve const& curve, double distance, Owner<GCurve>* out) {
  double const shortCurveTol = m_tols.getShortCurveTol();
  bool const isFixed = distance == 0 && (m_fixedEdges || m_edgeOffsets);
  if (isFixed) {
    m_hasFixedEdges = true;
    *out = curve.copy();
    m_hasShortCurves |= curve.approxLength() < shortCurveTol;
    return ERR_SUCCESS;
  }
  XYZ normal;
  m_face.evaluate(UV(), /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  Err err = ERR_SUCCESS;
  *out = curve.offset(m_isCCW ? distance : -distance, normal, &err);
  if (err || !*out || isTraceOfArc(**out)) {
    out->reset();
    return curve.curveType() == GCT_ARC ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 8, "Did not manage to offset a curve");
  }
  GCurve const& measured = curve.curveType() == GCT_LINE ? curve : **out;
  m_hasShortCurves = m_hasShortCurves || measured.approxLength() < shortCurveTol;
  return ERR_SUCCESS;
}

// Loops

Err PlanarLoopOffsetter::trim(OwnerArr<CurveLoop>& result) {
  OffsetPlanarFaceEdgeLoopGapTagHelper gapTagHelper(m_generator, m_hA, m_hB, m_hC);
  TrimCurvesOptions options(m_tols);
  options.connectNonInt().alwaysIntersectPerpLines().gapTagHelper(&gapTagHelper);
  if (m_hasShortCurves) options.doNotRemoveShortCurves().useDoubleEps();

  if (!m_plane) return A_FAIL(ERR_FAILURE, 8, "Unexpected error - Invalid plane");
  bool const inFace = s_preserveOld.isSet();
  if (trimOffsetPlanarFaceCurveLoop(&m_offsetCurves, options, m_generator, result, inFace ? &m_face : nullptr,
                                    inFace ? nullptr : m_plane.get(), /*registerCurves=*/false))
    return A_FAIL(ERR_FAILURE, 8, "Did not manage to trim the offset loop");
  return ERR_SUCCESS;
}

Err PlanarLoopOffsetter::validate(OwnerArr<CurveLoop>& result) const {
  int status = OLS_UNKNOWN;
  bool const isCCWOnPlane = m_isCCW != m_face.isNormalFlipped();
  Err const err = validateOffsetLoops(&m_edgeCurves, m_grows, m_face.getSurface(), result, &status, &isCCWOnPlane);
  if (!err && status == OLS_VALID) return ERR_SUCCESS;
  if (!err && status == OLS_REPAIRED) return A_FAIL(ERR_SUCCESS, 8, "Are only partially usable");
  if (err) {
    A_WARN(8, "Did not manage to validate the offset curve loops - strange");
  } else {
    A_WARN(8, "%s", status == OLS_INVALID ? "Offset loops did not pass validation" : "Error in the logic");
  }
  return A_FAIL(ERR_FAILURE, 8, "Did not manage to trim the offset loop");
}

// Of straight sides in one line that move outwards, one may have taken the other's distance. Outlines with round sides stay as
// they are: the strips let these run on where a step is right.
void PlanarLoopOffsetter::separateSidesInLine(OwnerArr<CurveLoop>* result) const {
  Arr<Owner<GCurve>> const& sides = m_edgeCurves.getCurves();
  bool const areStraight =
      std::all_of(sides.begin(), sides.end(), [](auto const& side) { return side->curveType() == GCT_LINE; });
  bool const haveBaysClosed = result->size() > 1;
  if ((!m_fixedEdges && !m_edgeOffsets) || !areStraight || result->empty() || haveBaysClosed) return;
  Owner<CurveLoop> trimmed = (*result)[0]->copy(/*keepTags=*/true);
  if (fitToStrips(result)) return;
  // The strips may be wrong about short sides.
  result->clear();
  result->append(std::move(trimmed));
}

// Makes other loops if these don't bound what the sides leave. False: neither do those.
bool PlanarLoopOffsetter::fitToStrips(OwnerArr<CurveLoop>* result) const {
  OffsetPlanarFaceEdgeLoopGapTagHelper gapTagHelper(m_generator, m_hA, m_hB, m_hC);
  SweptStrips const strips(m_edgeCurves, m_untrimmed, *m_plane);
  return strips.leave(result, /*mayLeaveLess=*/false) ||
         (!strips.makeLoops(&gapTagHelper, m_generator, result) && strips.leave(result, /*mayLeaveLess=*/false));
}

// The box

static Envelope findEnvelope(EdgeLoop const& loop) {
  if (Envelope const* const stored = loop.getEnvelope()) return *stored;
  Envelope envelope;
  for (ConstEdgeLoopIter it(&loop); !it.isDone(); it.increment()) {
    Envelope ofEdge;
    if (!it.data()->calculateEnvelope(it.data()->getSide(loop.m_pFace), &ofEdge)) envelope.updateEnvelopeForEnv(ofEdge);
  }
  return envelope;
}

Err offsetCollapsesLoop(EdgeLoop const* loop, double offset, crs::Set<int> const* fixedEdges,
                        crs::Map<int, double> const* edgeOffsets, bool* collapses) {
  *collapses = false;
  bool hasFixedEdges = false;
  double shrink = offset;
  if (edgeOffsets) {
    shrink = -UNSET_DOUBLE;
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      auto const entry = edgeOffsets->find(it.data()->getTag());
      if (entry == edgeOffsets->end() || std::abs(entry->second) < DOUBLE_EPS) {
        hasFixedEdges = true;
      } else if (entry->second > 0) {
        return ERR_SUCCESS;
      } else {
        shrink = std::max(shrink, entry->second);
      }
    }
    if (shrink == -UNSET_DOUBLE) return ERR_SUCCESS;
  }
  if (shrink >= 0) return ERR_SUCCESS;
  if (fixedEdges)
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
      hasFixedEdges |= fixedEdges->count(it.data()->getTag()) > 0;

  double dimensions[2];
  if (findEnvelope(*loop).getDimensions(dimensions))
    return A_FAIL(ERR_SUCCESS, 8, "Strange - previous checks should take care of thsi case");
  auto const [smaller, larger] = std::minmax(dimensions[0], dimensions[1]);
  *collapses = -shrink > (hasFixedEdges ? larger : smaller / 2);
  return ERR_SUCCESS;
}
