#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "intersection/projection/IsoparametricCurves.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "IsoparametricCurves";

namespace {

class IsoLineForNormalAlongIsoline final : public PathOnFace {
 public:
  IsoLineForNormalAlongIsoline(Surface const* surface, int varyingIndex, double start, double end, double fixedValue,
                               double angleTol)
      : m_pSurf(surface),
        m_varyingParamIdx(varyingIndex),
        m_startParam(start),
        m_endParam(end),
        m_fixedParamValue(fixedValue) {
    double steps[2];
    if (surface->getMeshStep(/*tolerance=*/1, angleTol, /*useTessGrid=*/true, /*gridMode=*/false, steps)) {
      A_WARN(8, "getMeshStep failed in IsoLineForNormalAlongIsoline constructor.");
    } else if (steps[m_varyingParamIdx] <= DOUBLE_EPS) {
      A_WARN(8, "stepSize is too small in IsoLineForNormalAlongIsoline constructor.");
    } else {
      m_numTessPnts = static_cast<int>(std::abs(end - start) / steps[m_varyingParamIdx]) + 2;
      m_valid = true;
    }
  }

  Err evaluate(double t, double uv[2], bool) const override {
    if (!m_valid) return A_FAIL(ERR_FAILURE, 5, "Invalid IsoLineForNormalAlongIsoline.");
    uv[m_varyingParamIdx] = m_startParam + (m_endParam - m_startParam) * t;
    uv[1 - m_varyingParamIdx] = m_fixedParamValue;
    return ERR_SUCCESS;
  }
  int getNumPoints() const override { return m_numTessPnts; }
  Err getPoint(int i, double uv[2], double* t, bool offset) const override {
    if (i < 0 || i >= m_numTessPnts) return ERR_BAD_ARGUMENTS;
    double const param = static_cast<double>(i) / (m_numTessPnts - 1);
    if (t) *t = param;
    return evaluate(param, uv, offset) ? ERR_FAILURE : ERR_SUCCESS;
  }
  bool isIsoparametric(int* constIdx, double* constValue) const override {
    if (constIdx) *constIdx = 1 - m_varyingParamIdx;
    if (constValue) *constValue = m_fixedParamValue;
    return true;
  }
  Surface const* getSurface() const override { return m_pSurf; }

 private:
  Surface const* const m_pSurf;
  int const m_varyingParamIdx;
  double const m_startParam, m_endParam, m_fixedParamValue;
  int m_numTessPnts = 2;
  bool m_valid = false;
};

// The cosine between the normal and a unit direction.
class NormalAlongIsolineFunction final : public FunctionOnFace {
 public:
  NormalAlongIsolineFunction(XYZ const& dir, Surface const* surface) : m_dir(dir), m_pSurf(surface) {}
  double operator()(double const* uv) const override {
    XYZ normal;
    m_pSurf->evaluate(uv, nullptr, nullptr, nullptr, normal);
    return vecDot(normal, m_dir);
  }

 private:
  XYZ const m_dir;
  Surface const* const m_pSurf;
};

}

Err isSurfNormAlongIsolineOrthogonalToDir(double const* dir, Surface const* surface, int varyingIndex, double start,
                                          double end, double fixedValue, bool* isOrthogonal) {
  if (isOrthogonal) *isOrthogonal = false;
  if (!dir || !surface || !isOrthogonal || (varyingIndex != 0 && varyingIndex != 1)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for isSurfNormAlongIsolineOrthogonalToDir.");
  }
  XYZ unitDir;
  if (vecUnit(dir, unitDir)) {
    return A_FAIL(ERR_FAILURE, 5, "Zero direction vector for isSurfNormAlongIsolineOrthogonalToDir.");
  }
  constexpr double ANGLE_TOL = 0.08726646259971639;  // 5 degrees
  NormalAlongIsolineFunction const cosine(unitDir, surface);
  IsoLineForNormalAlongIsoline const path(surface, varyingIndex, start, end, fixedValue, ANGLE_TOL);
  Arr<RootOnPath> roots;
  if (findRootsOnPath(&cosine, &path, &roots)) {
    return A_FAIL(ERR_FAILURE, 5, "findRootsOnPath failed in isSurfNormAlongIsolineOrthogonalToDir.");
  }
  *isOrthogonal = !roots.empty();
  return ERR_SUCCESS;
}
