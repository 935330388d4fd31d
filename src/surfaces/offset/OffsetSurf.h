// The surface at a fixed distance from another one.
#pragma once

#include "surfaces/Surface.h"

// Each point lies on the basis surface's normal at the same parameters; a positive distance is one along that normal. Both
// surfaces have one envelope. The distance stays below every radius of curvature on its side of the basis, or the offset
// would fold over itself.
class OffsetSurf : public Surface {
 public:
  A_RUNTIME(OffsetSurf, Surface)

  // Keeps a copy of the basis, which must be a ruled surface without singular points, between curves without knots.
  // Otherwise, or when the distance is too large, the surface isn't constructed: it then fails at everything.
  OffsetSurf(Surface const* basis, double distance, bool copyEnvelope, bool* constructedOK = nullptr);

  Owner<OffsetSurf> copy(bool copyEnvelope) const;
  Surface const* getBasisSurface() const { return m_pBasisSurface.get(); }

  void dump(ADumpContext& context) const override;
  Surface* copyVirtual(bool copyEnvelope) const override;
  Surface* copyVirtual() const override;
  void unsetEnvelope() override;
  void updateEnvelopeForPnt(double const* uv) override;
  void updateEnvelopeForEnv(Envelope const& env) override;
  void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                double* N = nullptr) const override;
  SurfaceType surfaceType() const override;
  bool isParamCyclic(int index, double* period = nullptr) const override;
  bool isParallelToVec(double const* vec) const override;
  Err findSingularities(bool* found, Arr<UV>* pnts = nullptr, bool includeExtension = false) const override;
  Err getWorkingCorners(double (*corners)[2]) const override;
  Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) override;
  Err projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const override;
  Err isIsoparametricCurveLinear(int fixedIndex, double value, bool* linear) const override;
  Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const override;
  Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool gridMode, double* steps,
                  bool* straight = nullptr) const override;
  Owner<Surface> offset(double distance, SurfaceOffsetOptions const* options, Err* err = nullptr,
                        bool* hasMap = nullptr, TrfUV* trf = nullptr) const override;
  Err mayHaveConvexities(bool* may) const override;
  Err mayHaveConcavities(bool flip, bool* may) const override;

 protected:
  // Any basis will do; the bounds of its curvatures are taken as given.
  OffsetSurf(Surface const* basis, double distance, double maxCurvature, double minCurvature, bool copyEnvelope,
             bool* constructedOK);
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override;

 private:
  friend Err offsetSurfacesAreCoincident(OffsetSurf const* pSurf1, OffsetSurf const* pSurf2, bool* pCoincident,
                                         Trf const* pTrf, bool* pFoundTransform, TrfUV* pTrfUV2ToUV1,
                                         bool* pOrientationsAgree, TessEpsCntrl const* pTessEps,
                                         bool* pExactlyCoincident);

  OffsetSurf() = default;
  static void upgradeOffsetSurfEnvelope(void* surface);

  // With the curvature bounds set.
  void construct(Surface const& basis, bool copyEnvelope, bool* constructedOK);
  Err setBasisSurfaceAndEnvelope(Surface const& basis, bool copyEnvelope);
  // Whether an offset by that distance, from the basis, folds nowhere.
  bool isDistanceValid(double distance) const;
  bool isConstructed() const { return m_constructedOK && m_pBasisSurface; }  // a stored surface may be damaged
  bool isOrientationSameAsBasisSurface() const { return m_orientFlag == m_pBasisSurface->getOrientFlag(); }
  void evaluateDerivatives(double const* uv, double const (*basisD1)[3], double const (*basisD2)[2][3],
                           double const* basisN, double (*D1)[3], double (*D2)[2][3]) const;

  Owner<Surface> m_pBasisSurface;
  double m_distance = 0;
  double m_maxCurvatureBS = 0;  // principal curvatures of the basis, positive where it bends towards its normal
  double m_minCurvatureBS = 0;
  bool m_constructedOK = false;
};

// Whether the distance reaches a radius of curvature of the basis, so that an offset of any kind would fold over itself.
bool offsetFolds(Surface const& basis, double distance);

// Two offset surfaces coincide when their basis surfaces and their distances agree. Arguments and outputs are those of
// surfacesAreCoincident.
Err offsetSurfacesAreCoincident(OffsetSurf const* pSurf1, OffsetSurf const* pSurf2, bool* pCoincident, Trf const* pTrf,
                                bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                TessEpsCntrl const* pTessEps, bool* pExactlyCoincident);
