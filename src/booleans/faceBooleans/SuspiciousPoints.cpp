// Points of the graph that are fragile, because their distance is close to the vertex tolerance.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "FaceBooleanOps";

static AString getSourceLetters(FbGraphPoint const& pnt) {
  AString letters;
  if (pnt.isPointFrom(FbgpEndInGeom1)) letters += "<";
  if (pnt.isPointFrom(FbgpEndInGeom0)) letters += ">";
  if (pnt.isPointFrom(FbgpIntersection)) letters += "X";
  return letters.isEmpty() ? "?" : letters;
}

static AString describePnts(FbGraphPoint const& later, double distSqr, FbGraphPoint const& earlier, char const* end) {
  return AString::format("%sGp%d...%g...%sGp%d%s", getSourceLetters(later).c_str(), later.m_id, guardedSqrt(distSqr),
                         getSourceLetters(earlier).c_str(), earlier.m_id, end);
}

bool FaceBooleanController::reportSuspiciousPoints(bool check, AString* report) {
  *report = AString();
  if (!check) return false;
  double const tol = m_pTessEpsCntrl->getVertexEps(), tolSqr = tol * tol;
  AString distances, equivalences;
  for (int i = 0; i < m_graphPoints.size(); ++i) {
    for (int j = 0; j < i; ++j) {
      FbGraphPoint const &later = *m_graphPoints[i], &earlier = *m_graphPoints[j];
      double const distSqr = vecDistSqr(later.m_pnt, earlier.m_pnt);
      if (distSqr >= tolSqr && distSqr <= 20 * tolSqr && distSqr > m_suspiciousDistSq) {
        distances += describePnts(later, distSqr, earlier, ";");
        m_suspiciousDistSq = distSqr;
      } else if (distSqr < tolSqr && distSqr >= 0.5 * tolSqr && distSqr < m_suspiciousEquivSq) {
        equivalences += describePnts(later, distSqr, earlier, ";;");
        m_suspiciousEquivSq = distSqr;
      }
    }
  }
  if (!almostEqual(m_suspiciousEquivSq, tolSqr))
    *report += AString::format(
        "  FaceBoolean had input geometries with suspicious point equivalences as great as %g times vertex eps. "
        "Cases:%s",
        guardedSqrt(m_suspiciousEquivSq) / tol, equivalences.c_str());
  if (!almostEqual(m_suspiciousDistSq, tolSqr))
    *report += AString::format(
        "  FaceBoolean had input geometries with suspicious point distances as low as %g times vertex eps. Cases:%s",
        guardedSqrt(m_suspiciousDistSq) / tol, distances.c_str());
  if (report->isEmpty()) return false;
  A_WARN(5, "%s", report->c_str());
  return true;
}
