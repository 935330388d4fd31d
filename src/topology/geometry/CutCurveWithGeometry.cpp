#include "topology/geometry/CutCurveWithGeometry.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/GCurve.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// On which side of the solid the curve runs from a place on.
enum Side : int { Inside = -1, Undetermined = 0, Outside = 1 };

struct Cut {
  double param;
  Side side;
};

class CurveCutter {
 public:
  CurveCutter(GCurve const& curve, Geometry const& geom, bool outwardNormals)
      : m_curve(curve), m_geom(geom), m_outwardNormals(outwardNormals) {}

  Err findCuts() {
    for (ConstActiveFaceIter it(&m_geom); !it.isDone(); it.increment()) {
      if (Err const err = addCrossings(*it.data())) return err;
    }
    std::stable_sort(m_cuts.begin(), m_cuts.end(), [](Cut const& a, Cut const& b) { return a.param < b.param; });
    addEnds();
    mergeNearCuts();
    return ERR_SUCCESS;
  }

  int getNumPieces() const { return m_cuts.size() - 1; }

  Err classifyPiece(int i, double (&range)[2], Side& side) const {
    range[0] = m_cuts[i].param;
    range[1] = m_cuts[i + 1].param;
    side = m_cuts[i].side;
    if (side != Undetermined) return ERR_SUCCESS;
    XYZ middle;
    m_curve.evaluate(/*normalized=*/false, (range[0] + range[1]) * 0.5, middle);
    PntWithinState state = PNT_OUTSIDE;
    if (Err const err = m_geom.isPntWithin(middle, &state)) return err;
    side = state == PNT_OUTSIDE ? Outside : Inside;
    return ERR_SUCCESS;
  }

 private:
  Err addCrossings(Face const& face) {
    Surface const* const surface = face.getSurface();
    if (!surface) return ERR_FAILURE;
    Arr<double[2]> uvs;
    Arr<double> params;
    CompareSetResult const result = intersectSurfWithCurve(surface, &m_curve, /*bounded=*/true, /*normalized=*/false,
                                                           &uvs, &params, /*pnts=*/nullptr);
    if (result == CSR_FAILURE) return ERR_FAILURE;
    if (result != CSR_POINTS) return ERR_SUCCESS;
    for (int i = 0; i < uvs.size(); ++i) {
      PntWithinState state = PNT_OUTSIDE;
      if (Err const err = face.isPntWithinFace(uvs[i], m_tols.getVertexEps(), &state)) return err;
      if (state == PNT_OUTSIDE) continue;
      m_cuts.append({params[i], state == PNT_INSIDE ? findSideBehind(face, uvs[i], params[i]) : Undetermined});
    }
    return ERR_SUCCESS;
  }

  Side findSideBehind(Face const& face, double const* uv, double param) const {
    XYZ pnt, normal, tangent;
    face.evaluate(uv, pnt, nullptr, nullptr, normal);
    m_curve.evaluate(/*normalized=*/false, param, nullptr, nullptr, nullptr, tangent);
    if (vecsAreOrthogonal(normal, tangent)) return Undetermined;  // the curve only touches the face
    return (vecDot(normal, tangent) > 0) == m_outwardNormals ? Outside : Inside;
  }

  void addEnds() {
    double ends[2];
    m_curve.getEndParams(ends);
    double const tol = m_tols.getShortCurveTol();
    if (m_cuts.empty()) {
      m_cuts.append({ends[0], Undetermined});
    } else if (getLengthBetween(ends[0], m_cuts.front().param) > tol) {
      m_cuts.insert(0, {ends[0], Side(-m_cuts.front().side)});
    }
    if (getLengthBetween(m_cuts.back().param, ends[1]) > tol) m_cuts.append({ends[1], Undetermined});
  }

  // An edge is met on both of its faces. The first of near places counts, and the side only if all agree.
  void mergeNearCuts() {
    Arr<Cut> merged;
    for (Cut const& cut : m_cuts) {
      if (merged.empty() || getLengthBetween(merged.back().param, cut.param) >= m_tols.getShortCurveTol()) {
        merged.append(cut);
      } else if (cut.side != merged.back().side) {
        merged.back().side = Undetermined;
      }
    }
    m_cuts.swap(merged);
  }

  double getLengthBetween(double start, double end) const {
    double const range[2] = {start, end};
    return m_curve.approxLength(range);
  }

  GCurve const& m_curve;
  Geometry const& m_geom;
  bool const m_outwardNormals;
  TessEpsCntrl const m_tols;
  Arr<Cut> m_cuts;
};

}

Err cutGCurveWithGeometry(GCurve const* curve, Geometry const* geom, OwnerArr<GCurve>* pieces, Arr<double[2]>* ranges,
                          bool* isCut, bool keepOutside, bool outwardNormals) {
  if (pieces) pieces->clear();
  if (ranges) ranges->clear();
  if (isCut) *isCut = false;
  if (!curve || !geom) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "NULL inputs to function cutGCurveWithGeometry()");
  if (!curve->isBound()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Unbounded curve as input to function cutGCurveWithGeometry()");
  }
  CurveCutter cutter(*curve, *geom, outwardNormals);
  if (Err const err = cutter.findCuts()) return err;
  bool anyLeftOut = false;
  for (int i = 0; i < cutter.getNumPieces(); ++i) {
    double range[2];
    Side side;
    if (Err const err = cutter.classifyPiece(i, range, side)) return err;
    if (side != (keepOutside ? Outside : Inside)) {
      anyLeftOut = true;
      continue;
    }
    if (ranges) ranges->append(range);
    if (!pieces) continue;
    pieces->append(curve->copy());
    pieces->slot(pieces->size() - 1)->boundCurve(range);
  }
  if (isCut) *isCut = anyLeftOut || cutter.getNumPieces() > 1;
  return ERR_SUCCESS;
}
