// An imported NURBS surface.
#pragma once

#include <memory>
#include <mutex>

#include "basalt/geometry/Outline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "surfaces/Surface.h"

class HermiteSurf;
class NurbsSurfaceData;
class NurbsSurfControlCurveDataAccessor;
class SurfParamTrf;
class TempImportNurbsSurfTessGrid;

// Stands in for a face's surface until the import has found one of another kind, so it can be neither transformed nor
// meshed. Beyond its knots it goes on by the polynomials of its end spans. Archives don't keep its data: read back, it is
// empty, evaluates to zeros and fails at everything else.
class TempImportNurbsSurf : public Surface {
 public:
  A_RUNTIME(TempImportNurbsSurf, Surface)

  static Owner<TempImportNurbsSurf> create(NurbsSurfaceData const& data);  // empty after a warning: invalid data
  TempImportNurbsSurf(TempImportNurbsSurf const& other);
  ~TempImportNurbsSurf() override;
  Owner<TempImportNurbsSurf> copy(bool copyEnvelope) const;
  Owner<TempImportNurbsSurf> copyTempImportNurbsSurf() const;
  Owner<NurbsSurfaceData> obtainNurbsSurfaceData() const;  // throws for an empty surface

  // As `evaluate`. fromLeft: for u and for v, whether a parameter on an inner knot belongs to the span that ends there. The
  // normal is zero, after a warning, where the surface has none.
  void eval(double const* uv, bool const* fromLeft, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
            double* N = nullptr) const;

  Arr<double> const& getUKnots() const { return m_knots[0]; }
  Arr<double> const& getVKnots() const { return m_knots[1]; }
  Arr<double> const& getKnotsForCoord(int i) const;
  int getNumControlPointsInUorV(int i) const;
  Err getKnotDomain(double (*corners)[2]) const;  // from the first knots to the last
  Err getEnvelopeOrKnotDomain(Envelope* env, bool* usedEnvelope) const;

  // The curve whose control points are row `index` (direction 0: it runs in u) or column `index` of the net. It refers to
  // this surface's data.
  Owner<NurbsSurfControlCurveDataAccessor> createControlCurveAccessor(int direction, int index) const;
  // The isolines, constant u first, along which the surface is less than curvature continuous. ERR_NONE_FOUND: there are
  // none. checkG2: equal curvatures will do where the derivatives differ.
  Err findC2Discontinuities(Arr<ContinuityInfo> (&infos)[2], int* minContinuity = nullptr, bool checkG2 = false,
                            SplineContinuityToleranceInfo const* tols = nullptr) const;

  // Both give a surface with this one's points and orientation, and the map from this one's parameters to its. Empty: there
  // is none. The first has another kind because this surface is of that kind, the second comes close to any surface without
  // creases; reparameterize: see HermiteSurf::approximateFcn.
  Owner<Surface> getSimplifiedSurface(bool keepEnvelope, Owner<SurfParamTrf>* trf = nullptr) const;
  Owner<HermiteSurf> convertToHermiteSurf(Owner<SurfParamTrf>* trf, bool reparameterize) const;

  void dump(ADumpContext& context) const override;
  Surface* copyVirtual(bool copyEnvelope) const override;
  Surface* copyVirtual() const override;
  void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                double* N = nullptr) const override;
  SurfaceType surfaceType() const override;
  bool isParamCyclic(int index, double* period = nullptr) const override;
  Err findSingularities(bool* found, Arr<UV>* pnts = nullptr, bool includeExtension = false) const override;
  Err getWorkingCorners(double (*corners)[2]) const override;  // the knot domain, widened to hold the envelope
  Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) override;
  Err projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const override;
  Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const override;
  Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool flag, double* steps,
                  bool* straight = nullptr) const override;

  void initTessGrid() const;  // (re)builds the grid that projections start from; the first of them does so itself

 protected:
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override;

 private:
  friend class NurbsSurfControlCurveDataAccessor;
  using ConstPoint3DAccessor = ConstVecAccessorFromArrayOfOther<WPoint, XYZ>;

  TempImportNurbsSurf();

  bool isEmpty() const { return m_controlPoints.empty(); }
  int getNumControlPoints(int dir) const { return m_knots[dir].size() - m_degrees[dir] - 1; }
  // Where the control points define the surface: less than the knot domain when an end knot is repeated too seldom.
  void getDefinitionRange(int dir, double* range) const;
  ConstPoint3DAccessor getConst3DPointAccessor() const;

  // derivs[k][l]: k times by u, l times by v, for k + l up to order.
  void evaluateDerivs(double const* uv, bool const* fromLeft, int order, XYZ (*derivs)[3]) const;
  // Towards growing parameter i, in the limit from inside where that derivative vanishes. False: there is none.
  bool findTangent(int i, double const* uv, bool const* fromLeft, XYZ const (*derivs)[3], double* tangent) const;
  void findNormal(double const* uv, bool const* fromLeft, XYZ const (*derivs)[3], int order, double* N) const;
  double findStartBeforeCrease(double const* pnt, double const* start, int dir) const;
  bool isDoubtful(double const* pnt, double const* guess, double const* uv, double dist) const;
  void findNearerPlace(double const* pnt, double const* guess, double* uv, double* dist) const;
  Err minimizeDistance(double const* pnt, double const* guess, bool withinKnots, double* uv, double* dist) const;

  bool isNurbsSurfC2AtMultipleKnot(int direction, int knotIndex, int multiplicity, bool checkG2, int* continuity,
                                   SplineContinuityToleranceInfo const& tols) const;
  bool isNurbsSurfG2AtMultipleKnot(double const (*D1)[2][3], double const (*D2)[2][2][3]) const;
  // All rows have the same weights but for a factor, so that equal parameters lie at equal places of each.
  bool hasSeparableWeights() const;
  // Whether the control curves of a direction are the reference scaled about the z axis of trf's coordinates.
  bool areControlCurvesSimilarToReferenceCurve(Trf const& trf, int direction, int referenceIndex) const;
  Err debugDrawControlCurves() const;

  // Empty: this surface is none of that kind.
  Owner<Surface> convertToSurfRev(TessEpsCntrl const& tols, bool keepEnvelope, Owner<SurfParamTrf>* trf) const;
  // With circles in one direction. An error: neither direction will do.
  Err convertToSurfRevAlong(int revolveDir, TessEpsCntrl const& tols, bool keepEnvelope, Owner<SurfParamTrf>* trf,
                            Owner<Surface>* surface) const;
  int findRulingDirection() const;  // -1: there is none
  Owner<Surface> convertToRuledSurf(TessEpsCntrl const& tols, bool keepEnvelope, Owner<SurfParamTrf>* trf) const;
  bool isBilinear() const;
  Owner<Surface> convertToBilinearSurf(TessEpsCntrl const& tols, bool keepEnvelope, Owner<SurfParamTrf>* trf) const;
  Owner<Surface> convertToPlane(TessEpsCntrl const& tols) const;
  bool setOrientationForSimplifiedPlane(Surface* plane) const;
  Err buildHermiteSurfParamSet(Arr<double> (&params)[2], int* counts) const;
  bool isBicubicSpline(int const* counts) const;

  int m_degrees[2] = {0, 0};
  bool m_isRational = false;
  Arr<double> m_knots[2];
  Arr<WPoint> m_controlPoints;  // v fastest
  // Holds the surface between its knots. Empty when a weight is not above 0: then nothing is known.
  Outline m_controlBox;
  // Never copied. A grid in use stays as it is and is replaced as a whole.
  mutable std::mutex m_gridMutex;
  mutable std::shared_ptr<TempImportNurbsSurfTessGrid const> m_grid;
};
