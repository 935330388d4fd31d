/*
 * Answers repeated point queries on one face, cheapest test first. A point outside the face's
 * envelope is settled at once, one deep inside the remembered box needs only an evaluation of the
 * surface, and the rest go to the full test, whose box and curves are kept for later queries. The
 * order in which points are asked thus affects speed.
 */
#include "faceops/queries/FaceContainmentAnalyzer.h"

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/IsFaceBoundaryUVRectOptions.h"
#include "topology/faces/Face.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

bool isEmpty(double const box[2][2]) { return box[0][0] > box[1][0] || box[0][1] > box[1][1]; }

bool holdsPnt(double const box[2][2], double const uv[2]) {
  return uv[0] >= box[0][0] && uv[0] <= box[1][0] && uv[1] >= box[0][1] && uv[1] <= box[1][1];
}

}

FaceContainmentAnalyzer::FaceContainmentAnalyzer(Face const* face, TessEpsCntrl const& tessEps)
    : m_pFace(face), m_tessEpsCntrl(tessEps) {
  if (!face) {
    A_WARN(8, "Invalid input for FaceContainmentAnalyzer constructor.");
    return;
  }
  m_envelopeIsValid = !face->getEnvelope(&m_uvEnvelope);
  m_boundaryIsUVRect = isFaceBoundaryUVRect(face);
  m_isInitialized = true;
}

Err FaceContainmentAnalyzer::containsPoint(double const uv[2], PntWithinState* state, double xyz[3], bool usePolygon) {
  if (state) *state = PNT_OUTSIDE;
  if (xyz) vecZero(xyz);
  if (!m_isInitialized || !uv || !state)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FaceContainmentAnalyzer::containsPoint.");

  // If the envelope couldn't be computed, no point may be ruled out by it, and all go on to the
  // tests below.
  if (!m_envelopeIsValid || m_uvEnvelope.pntInside(uv, DOUBLE_EPS)) {
    if (isDeepInsideBox(uv, xyz)) {
      *state = PNT_INSIDE;
      return ERR_SUCCESS;
    }
    double box[2][2] = {{UNSET_DOUBLE, UNSET_DOUBLE}, {-UNSET_DOUBLE, -UNSET_DOUBLE}};
    if (m_pFace->isPntWithinFace(uv, m_tessEpsCntrl.getVertexEps(), state, nullptr, nullptr, /*outerLoopsOnly=*/false,
                                 box, usePolygon, &m_curveCache)) {
      return ERR_FAILURE;
    }
    if (*state == PNT_INSIDE) keepBox(box);
  }
  // Reached by points outside the envelope as well. The shortcut above has filled xyz itself by
  // then and returned.
  if (xyz) m_pFace->evaluate(uv, xyz);
  return ERR_SUCCESS;
}

// Whether the point lies farther than the vertex tolerance, measured on the surface, from all sides of the box that is
// known to lie inside the face. Then xyz, if given, is the point in space.
bool FaceContainmentAnalyzer::isDeepInsideBox(double const uv[2], double xyz[3]) const {
  if (!m_insideBoxIsSet) return false;
  // Compares parameters first, which is cheap, so that the surface isn't evaluated for points
  // outside the box.
  for (int i = 0; i < 2; ++i)
    if (!(uv[i] > m_insideBox[0][i] + DOUBLE_EPS && uv[i] < m_insideBox[1][i] - DOUBLE_EPS)) return false;
  double derivs[2][3];
  m_pFace->evaluate(uv, xyz, derivs);
  double const tol = m_tessEpsCntrl.getVertexEps();
  for (int i = 0; i < 2; ++i) {
    // The derivative's length turns a distance in parameters into one in space: 0.1 from a side at
    // a speed of 5 is about 0.5. Where the speed is 0, as at a pole, the shortcut fails and the
    // full test decides.
    double const speed = vecLength(derivs[i]);
    for (double const* corner : m_insideBox)
      if (!(std::fabs(uv[i] - corner[i]) * speed > tol)) return false;
  }
  return true;
}

// The latest box is kept, unless the one at hand holds it.
void FaceContainmentAnalyzer::keepBox(double const box[2][2]) {
  m_insideBoxIsSet = true;
  // Both boxes are aligned to the axes, so holding two opposite corners means holding the whole
  // box.
  if (!isEmpty(m_insideBox) && holdsPnt(m_insideBox, box[0]) && holdsPnt(m_insideBox, box[1])) return;
  std::copy_n(&box[0][0], 4, &m_insideBox[0][0]);
}
