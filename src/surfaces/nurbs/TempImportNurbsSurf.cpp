#include "surfaces/nurbs/TempImportNurbsSurf.h"

#include <algorithm>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/nurbs/NurbsSurfaceData.h"
#include "surfaces/nurbs/TempImportNurbsSurfTessGrid.h"

static char const A_SOURCE[] = "TempImportNurbsSurf";

A_CLASS(TempImportNurbsSurf, ADDTable{8, 0, {}})

TempImportNurbsSurf::TempImportNurbsSurf() = default;
TempImportNurbsSurf::~TempImportNurbsSurf() = default;

TempImportNurbsSurf::TempImportNurbsSurf(TempImportNurbsSurf const& other)
    : Surface(other),
      m_degrees{other.m_degrees[0], other.m_degrees[1]},
      m_isRational(other.m_isRational),
      m_knots{other.m_knots[0], other.m_knots[1]},
      m_controlPoints(other.m_controlPoints),
      m_controlBox(other.m_controlBox) {}

Owner<TempImportNurbsSurf> TempImportNurbsSurf::create(NurbsSurfaceData const& data) {
  if (!data.isValid()) return A_FAIL(nullptr, 8, "Invalid input for TempImportNurbsSurf::create.");
  Owner<TempImportNurbsSurf> surface(new TempImportNurbsSurf);
  surface->m_degrees[0] = data.getDegreeU();
  surface->m_degrees[1] = data.getDegreeV();
  surface->m_isRational = data.getIsRational();
  surface->m_knots[0] = data.getKnotsU();
  surface->m_knots[1] = data.getKnotsV();
  Arr<XYZ> const& pnts = data.getControlPoints();
  Arr<double> const& weights = data.getWeights();
  surface->m_controlPoints.reserve(pnts.size());
  for (int i = 0; i < pnts.size(); ++i)
    surface->m_controlPoints.append({pnts[i].x, pnts[i].y, pnts[i].z, weights.empty() ? 1 : weights[i]});
  if (std::all_of(weights.begin(), weights.end(), [](double weight) { return weight > 0; }))
    for (XYZ const& pnt : pnts) surface->m_controlBox.addPoint(pnt);
  if (data.getReverseOrientation()) surface->reverseOrientation();
  return surface;
}

Owner<TempImportNurbsSurf> TempImportNurbsSurf::copy(bool copyEnvelope) const {
  return Owner<TempImportNurbsSurf>(static_cast<TempImportNurbsSurf*>(copyVirtual(copyEnvelope)));
}
Owner<TempImportNurbsSurf> TempImportNurbsSurf::copyTempImportNurbsSurf() const { return copy(true); }
Surface* TempImportNurbsSurf::copyVirtual() const { return copyVirtual(true); }

Surface* TempImportNurbsSurf::copyVirtual(bool copyEnvelope) const {
  auto* const result = new TempImportNurbsSurf(*this);
  if (!copyEnvelope) result->unsetEnvelope();
  return result;
}

Owner<NurbsSurfaceData> TempImportNurbsSurf::obtainNurbsSurfaceData() const {
  Arr<XYZ> pnts;
  Arr<double> weights;
  for (WPoint const& pnt : m_controlPoints) {
    pnts.append(&pnt.x);
    weights.append(pnt.w);
  }
  return NurbsSurfaceData::create(m_degrees[0], m_degrees[1], m_knots[0], m_knots[1], pnts, weights, !m_orientFlag);
}

SurfaceType TempImportNurbsSurf::surfaceType() const { return SURF_TYPE_TEMPIMPORTNURBSSURF; }

bool TempImportNurbsSurf::isParamCyclic(int, double* period) const {
  if (period) *period = 0;
  return false;
}

Arr<double> const& TempImportNurbsSurf::getKnotsForCoord(int i) const {
  if (i == 0 || i == 1) return m_knots[i];
  A_WARN(8, "Invalid input for TempImportNurbsSurf::getKnotsForCoord.");
  return m_knots[0];
}

int TempImportNurbsSurf::getNumControlPointsInUorV(int i) const {
  if (i != 0 && i != 1) return A_FAIL(0, 8, "TempImportNurbsSurf::getNumControlPointsInUorV: invalid input.");
  int const count = getNumControlPoints(i);
  if (count > m_degrees[i]) return count;
  return A_FAIL(1, 8, "TempImportNurbsSurf::getNumControlPointsInUorV: invalid TempImportNurbsSurf.");
}

void TempImportNurbsSurf::getDefinitionRange(int dir, double* range) const {
  range[0] = m_knots[dir][m_degrees[dir]];
  range[1] = m_knots[dir][getNumControlPoints(dir)];
}

TempImportNurbsSurf::ConstPoint3DAccessor TempImportNurbsSurf::getConst3DPointAccessor() const {
  return ConstPoint3DAccessor(m_controlPoints, [](WPoint const& pnt) { return XYZ(&pnt.x); });
}

Err TempImportNurbsSurf::getKnotDomain(double (*corners)[2]) const {
  if (!corners) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TempImportNurbsSurf::getKnotDomain.");
  Envelope::unsetCorners(corners);
  if (m_knots[0].empty() || m_knots[1].empty())
    return A_FAIL(ERR_FAILURE, 8, "TempImportNurbsSurf::getKnotDomain: invalid TempImportNurbsSurf.");
  Envelope const domain(UV(m_knots[0].front(), m_knots[1].front()), UV(m_knots[0].back(), m_knots[1].back()));
  return domain.getCorners(corners);
}

Err TempImportNurbsSurf::getEnvelopeOrKnotDomain(Envelope* env, bool* usedEnvelope) const {
  if (usedEnvelope) *usedEnvelope = false;
  if (!env || !usedEnvelope)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TempImportNurbsSurf::getEnvelopeOrKnotDomain.");
  env->unset();
  if (m_knots[0].size() < 2 || m_knots[1].size() < 2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid TempImportNurbsSurf for TempImportNurbsSurf::getEnvelopeOrKnotDomain.");
  *usedEnvelope = isEnvelopeSet();
  if (*usedEnvelope) return getEnvelope(env);
  double corners[2][2];
  if (getKnotDomain(corners))
    return A_FAIL(ERR_FAILURE, 8,
                  "Inconsistency in TempImportNurbsSurf::getEnvelopeOrKnotDomain, or TempImportNurbsSurf is invalid.");
  env->set(corners);
  return ERR_SUCCESS;
}

Err TempImportNurbsSurf::getWorkingCorners(double (*corners)[2]) const {
  if (!corners) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TempImportNurbsSurf::getWorkingCorners.");
  if (getKnotDomain(corners)) return ERR_FAILURE;
  Envelope domain(corners);
  domain.updateEnvelopeForEnv(m_Envelope);
  return domain.getCorners(corners);
}

Err TempImportNurbsSurf::findSingularities(bool* found, Arr<UV>* pnts, bool) const {
  if (found) *found = false;
  if (pnts) pnts->clear();
  return A_FAIL(ERR_SUCCESS, 8, "TempImportNurbsSurf::findSingularities(): not yet implemented.");
}

Err TempImportNurbsSurf::getMeshStep(double, double, bool, bool, double* steps, bool* straight) const {
  if (steps) steps[0] = steps[1] = 0;
  if (straight) straight[0] = straight[1] = false;
  return A_FAIL(ERR_UNSUPPORTED, 8, "TempImportNurbsSurf::getMeshStep(): not yet implemented.");
}

Err TempImportNurbsSurf::transformWithHints(Trf const&, bool, bool, double, TrfUV* trfUV) {
  if (trfUV) trfUV->identity();
  return A_FAIL(ERR_UNSUPPORTED, 8, "TempImportNurbsSurf::transformWithHints(): not yet implemented.");
}

void TempImportNurbsSurf::dump(ADumpContext& context) const {
  context.printf("Surface type = TempImportNurbsSurf:\n");
  Surface::dump(context);
  if (context.getVerbosity() < 1) return;
  char const* const rational = m_isRational ? "true" : "false";
  context.printf("   degree u, degree v: %d   %d\n", m_degrees[0], m_degrees[1]);
  context.printf("   closed u, closed v: false   false\n");
  context.printf("   rational u, rational v: %s   %s\n", rational, rational);
  for (int i = 0; i < 2; ++i) {
    context.printf("   %d Knots in %s direction:\n", m_knots[i].size(), i == 0 ? "U" : "V");
    for (double const knot : m_knots[i]) context.printf("      %.6f\n", knot);
  }
  context.printf("   %d Control points - x, y, z coordinates and weights\n", m_controlPoints.size());
  for (WPoint const& pnt : m_controlPoints)
    context.printf("      %.6f   %.6f   %.6f      %.2f\n", pnt.x, pnt.y, pnt.z, pnt.w);
}
