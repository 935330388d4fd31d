/*
 * Collects what closed forms need of a face's surface: the envelope, its middle and the periods of
 * the parameters. The constructor sets m_constructedOk last, so it stays false after an early
 * return, and users must ask isConstructedOk() first. The other methods are defaults for derived
 * classes, except wrapSilhouetteParam, which needs the middle and the periods.
 */
#include "VHLR/silhouettes/SilhouetteGeometry.h"

#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGeometry";

SilhouetteGeometry::SilhouetteGeometry(Face const* face, double const viewVec[3], SilhouetteViewInfo const* view)
    : m_face(face), m_view(view) {
  if (!face || !viewVec || !view) {
    A_WARN(5, "Invalid input for SilhouetteGeometry constructor.");
    return;
  }
  m_viewVec = viewVec;
  m_surface = face->getSurface();
  if (!m_surface) {
    A_WARN(5, "Null surface.");
    return;
  }
  if (m_surface->getEnvelope(&m_envelope)) {
    A_WARN(5, "Unset surface envelope in SilhouetteGeometry constructor.");
    return;
  }
  (void)m_envelope.getCenter(m_centre);
  for (int i = 0; i < 2; ++i) m_cyclic[i] = m_surface->isParamCyclic(i, &m_period[i]);
  m_constructedOk = true;
}

// Pure virtual in the class, yet derived destructors call it, so it needs a body.
SilhouetteGeometry::~SilhouetteGeometry() = default;

void SilhouetteGeometry::getSplitParams(Arr<double>* out) const { *out = m_splitParams; }

Err SilhouetteGeometry::getParamStep(double, double, int, double, double*) const { return ERR_FAILURE; }

bool SilhouetteGeometry::splitsBranch(int) const { return true; }

// Here a and b stay as they are; equal ones give -1.
double SilhouetteGeometry::orderRange(double* a, double* b, double* dir) const { return *dir = *b > *a ? 1 : -1; }

Err SilhouetteGeometry::getPointsPerSegment(void const*, int* n) const {
  if (n) *n = 2;
  return ERR_SUCCESS;
}

// With a period of 6.28 and a middle of 3.14, -0.5 becomes 5.78; a parameter that isn't cyclic
// passes unchanged.
Err SilhouetteGeometry::wrapSilhouetteParam(int paramIdx, double value, double* out) const {
  if (!out || paramIdx < 0 || paramIdx > 1) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SilhouetteGeometry::wrapSilhouetteParam.");
  }
  *out = m_cyclic[paramIdx] ? putInRange(value, m_centre[paramIdx], m_period[paramIdx]) : value;
  return ERR_SUCCESS;
}
