// The surface ruled between two profiles: P(u, v) = (1 - v) C1(u) + v C2(u).
#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "curves/CompareSetResult.h"
#include "surfaces/Surface.h"

class RuledSurfTessGrid;
class SurfParamTrf;
struct CurveStations;

// A profile is a bounded curve or a point, which counts as a curve that stands still. u is the normalised parameter of both
// curves. The profiles' own ranges make the unit square, but the surface goes on beyond them, and so may its envelope.
class RuledSurf : public Surface {
 public:
  A_RUNTIME(RuledSurf, Surface)

  enum RuledSurfGeomType : int {
    RuledSurfBad = -1,
    RuledSurfPlane = 0,
    RuledSurfCylinder = 1,
    RuledSurfCone = 2,
    RuledSurfOther = 3,
    RuledSurfSingular = 4  // the rulings collapse or cross each other
  };
  static bool isValidRuledSurfGeomType(RuledSurfGeomType type);

  RuledSurf(RuledSurf const& other);
  ~RuledSurf() override;
  RuledSurf(GCurve const* profileCurve1, GCurve const* profileCurve2);  // this and the next two check and throw
  RuledSurf(GCurve const* profileCurve1, XYZ const& point);
  RuledSurf(XYZ const& point, GCurve const* profileCurve2);
  // Each profile is its curve, or its point where that is null. Curves without length become points.
  RuledSurf(GCurve const* curve1, double const* point1, GCurve const* curve2, double const* point2);

  // The simplest surface through the profiles: maybe a plane, a cylinder or a cone. Empty: there is none.
  static Owner<Surface> create(GCurve const* profileCurve1, GCurve const* profileCurve2);
  static Owner<Surface> create(GCurve const* profileCurve, XYZ const& point);

  Owner<RuledSurf> copy(bool copyEnvelope) const;
  Owner<RuledSurf> copyRuledSurf() const;

  Owner<GCurve> getFirstProfileCurve() const;  // empty: that profile is a point
  Owner<GCurve> getSecondProfileCurve() const;
  bool hasFirstProfilePoint() const;
  bool hasSecondProfilePoint() const;
  XYZ getFirstProfilePoint() const;  // throws when that profile is a curve
  XYZ getSecondProfilePoint() const;

  GCurve const* getProfileCurve(int index) const;     // null: that profile is a point
  Err getProfilePoint(int index, double* pnt) const;  // ERR_NOT_APPLICABLE: that profile is a curve
  bool isPoint(int index) const;

  RuledSurfGeomType getGeomType() const;
  // The plane, cylinder or cone that this surface really is; empty for any other kind. The map takes this surface's
  // parameters to its; it is empty where none is affine.
  RuledSurfGeomType getSimplifiedSurface(Owner<Surface>* simplified, bool setEnvelope,
                                         Owner<SurfParamTrf>* trf = nullptr) const;
  // Whether all rulings have one direction, then also whether the profiles are copies of each other, by which translation.
  Err rulingsAreParallel(bool* parallel, double* dir = nullptr, bool* curvesAreParallel = nullptr,
                         double* translation = nullptr) const;
  // Whether one profile is a copy of the other, moved along the rulings.
  Err isExtrudedRuledSurf(bool* extruded, double* dir = nullptr, double* translation = nullptr) const;

  // analyticOnly: no curve but one with a closed form.
  Err intersectWithPlane(Plane const* plane, OwnerArr<GCurve>* curves, bool analyticOnly) const;
  // CSR_WHOLE_A: the line lies on the surface.
  CompareSetResult intWithLine(GLine const* line, bool withinBounds, bool normalized, Arr<double[2]>* uvs,
                               Arr<double>* params, Arr<double[3]>* pnts) const;

  void dump(ADumpContext& context) const override;
  Surface* copyVirtual(bool copyEnvelope) const override;
  Surface* copyVirtual() const override;
  void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                double* N = nullptr) const override;
  Err evaluateThirdOrderPartialDerivatives(double const* uv, double (*D3)[2][2][3]) const override;
  SurfaceType surfaceType() const override;
  bool isParamCyclic(int index, double* period = nullptr) const override;
  bool isParallelToVec(double const* vec) const override;
  Err findSingularities(bool* found, Arr<UV>* pnts = nullptr, bool includeExtension = false) const override;
  Err getWorkingCorners(double (*corners)[2]) const override;  // the envelope, widened to hold the unit square
  Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) override;
  Err projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const override;
  Err projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                   Arr<double[2]>* uvs, Arr<double>* params = nullptr, bool* isArc = nullptr,
                   Owner<GCurve>* projected = nullptr) const override;
  Err isIsoparametricCurveLinear(int fixedIndex, double value, bool* linear) const override;
  Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const override;
  Err createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                               bool exactOnly = false, TrfParam* origToFlipped = nullptr,
                               bool* exact = nullptr) const override;
  Err intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const override;
  Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool gridMode, double* steps,
                  bool* straight = nullptr) const override;
  Err getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const* env) const override;
  Owner<Surface> offset(double distance, SurfaceOffsetOptions const* options, Err* err = nullptr,
                        bool* hasMap = nullptr, TrfUV* trf = nullptr) const override;
  Err mayHaveConvexities(bool* may) const override;
  Err mayHaveConcavities(bool flip, bool* may) const override;
  // The form refers to this surface's curves: it must not outlive them.
  Err getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const override;
  Err getArea1Form(Owner<ParamOneForm>* form) const override;

  // The cached grid of rulings; it takes the place of the one that other surfaces keep. A grid in use stays as it is and is
  // replaced as a whole, so that these too are safe on several threads.
  bool initTessGrid(double tol, bool gridMode, int* numU, int* numV) const;
  bool tessGridIsOk(double tol, double const (*box)[2], bool gridMode) const;
  bool shouldKeepTessGrid() const;
  void releaseTessGrid() const;
  Err getTessGridPnt(int ruling, double v, double* P) const;

 protected:
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override;

 private:
  class LineSearch;
  template <class T>
  class Kept {
   public:
    std::shared_ptr<T const> get() const {
      std::lock_guard const lock(m_mutex);
      return m_value;
    }
    void set(std::shared_ptr<T const> value) {
      std::lock_guard const lock(m_mutex);
      m_value.swap(value);
    }

   private:
    mutable std::mutex m_mutex;  // an atomic pointer would do, were it free of races in every standard library
    std::shared_ptr<T const> m_value;
  };

  RuledSurf();
  void constructor_(GCurve const* curve1, double const* point1, GCurve const* curve2, double const* point2);
  static Owner<Surface> create_(GCurve const* curve1, GCurve const* curve2);
  static Owner<Surface> create_(GCurve const* curve, XYZ const& point);
  Owner<GCurve> getFirstProfileCurve_() const;
  Owner<GCurve> getSecondProfileCurve_() const;
  static void upgradePointProfiles(void* surface);

  GCurve const* curveAt(int index) const { return (index == 0 ? m_pProfileCurve1 : m_pProfileCurve2).get(); }
  double const* pointAt(int index) const { return index == 0 ? m_Point1 : m_Point2; }
  bool isLine(int index) const;
  bool isArc(int index) const;
  bool isSpline(int index) const;
  void evaluateProfile(int index, double u, double* P, double* D1 = nullptr, double* D2 = nullptr) const;
  // Where the first derivatives are dependent the normal is the limit from inside the domain; zero: there is none.
  void findSingularNormal(double const* uv, double const (*D1)[3], double* N) const;
  void findPlaneNormal(double* N) const;  // for a plane surface; zero: it has no area

  // Along u; the map takes the curve's parameter to u. ERR_NOT_APPLICABLE: there is none with a closed form.
  Err makeExactIsoline(double start, double end, double value, Owner<GCurve>* out, TrfParam* toSurface) const;
  Err makeMovedProfile(int index, double const* shift, double start, double end, Owner<GCurve>* out,
                       TrfParam* toSurface) const;

  // Null: it can't be made.
  std::shared_ptr<RuledSurfTessGrid const> findTessGrid(double tol, bool gridMode) const;
  std::shared_ptr<RuledSurfTessGrid const> findProjectionGrid() const;
  bool findApex(double* apex, double* v) const;  // the profile that is a point, if just one is
  // As far as the envelope goes. The owner keeps the curve where that is beyond the profile's own range.
  GCurve const* getProfileOverDomain(int index, Owner<GCurve>* extended) const;
  // Of the first profile over the domain, for planes. Null: it is no spline.
  std::shared_ptr<CurveStations const> findProfileStations(GCurve const& profile) const;
  // Of any section: a face on the surface is intersected.
  Err intersectFaceWithPlane(Plane const& plane, OwnerArr<GCurve>* curves) const;
  // Where the section with a plane through a singular point leaves that point: the first has one profile that is a point,
  // the second profiles that meet at the end u.
  Err findRulingsFromApex(Plane const& plane, Arr<UV>* starts, UV* dir) const;
  Err findWayFromCommonEnd(double u, Plane const& plane, Arr<UV>* starts, UV* dir) const;
  Err intersectParallelRulings(GLine const& line, bool withinBounds, bool normalized, Arr<double[2]>* uvs,
                               Arr<double>* params, Arr<double[3]>* pnts, CompareSetResult* result) const;

  Owner<GCurve> m_pProfileCurve1;
  Owner<GCurve> m_pProfileCurve2;
  double m_Point1[3] = {0, 0, 0};  // zero when that profile is a curve
  double m_Point2[3] = {0, 0, 0};
  // Never stored, never copied.
  mutable Kept<RuledSurfTessGrid> m_ruledTessGrid;
  mutable Kept<RuledSurfTessGrid> m_projectionGrid;  // of a surface without splines: its projections take other steps
  mutable Kept<CurveStations> m_profileStations;
  mutable std::atomic<bool> m_isGeneric = false;  // known to be no simpler surface at its present size
};

// The simplest surface through two profiles, each a bounded curve or else a point. Outputs may be null. envelope: the unit
// square, in the result's parameters. isRuled: the result is a RuledSurf; who asks for the map must ask for that too.
Owner<Surface> createRuledSurf(GCurve const* curve1, GCurve const* curve2, double const* point1, double const* point2,
                               bool envelope, Err* err = nullptr, RuledSurf::RuledSurfGeomType* type = nullptr,
                               bool* flip = nullptr, bool* isRuled = nullptr, TrfUV* trf = nullptr);
// The older form: stored models depend on the frames of its planes, cylinders and cones. flip: the result's normal runs
// against that of the ruled surface.
Owner<Surface> createRuledSurf_DEPRECATED(GCurve const* curve1, GCurve const* curve2, double const* point1,
                                          double const* point2, bool envelope, Err* err = nullptr,
                                          RuledSurf::RuledSurfGeomType* type = nullptr, bool* flip = nullptr,
                                          bool* isRuled = nullptr, TrfUV* trf = nullptr);
// What a bounded curve sweeps between two signed distances along a direction: the simplest surface that holds it.
Owner<Surface> createExtrudedRuledSurf(GCurve const* curve, double const* dir, double startDist, double endDist);
